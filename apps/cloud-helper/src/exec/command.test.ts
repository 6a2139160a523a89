import { expect, it, vi } from 'vitest';
import { startCommand } from './command.ts';

it('signals nobody after its end: the number may be another’s by then', async () => {
  const command = {
    command: 'exit 3',
    cwd: '/',
    env: process.env,
    note: '',
    hidden: [],
    onOutput() {},
  };
  const { ended, stop } = startCommand(command);
  expect(await ended).toBe(3);
  const kill = vi.spyOn(process, 'kill');
  stop();
  expect(kill).not.toHaveBeenCalled();
});

it.each([
  'printf "%s" "$DEPLOY_KEY" | grep -n .; echo "$TOKEN $PASSWORD $DATABASE"',
  'export -p',
  'sh -c "export -p"',
  'set',
  `node -e 'console.log(process.env)'`,
  `node -e 'console.log(JSON.stringify(process.env))'`,
])('shows no secret in what this prints, but words that are none: %s', async (command) => {
  const lines = ['MIIEvQIBADANBgkqhkiG9w0BAQEFAASC', 'BKcwggSjAgEAAoIBAQC7VJTUt9Us8cKj', 'Qw=='];
  const env = {
    PATH: process.env.PATH,
    DEPLOY_KEY: `-----BEGIN PRIVATE KEY-----\n${lines.join('\n')}\n-----END PRIVATE KEY-----\n`,
    // The end of its line came along when it was pasted.
    TOKEN: 'ghp_abc123\n',
    PASSWORD: `it's "5$" \\ a \`month\``,
    DATABASE: 'postgres',
  };
  const { PATH: _path, ...secrets } = env;
  let printed = '';
  const { ended } = startCommand({
    ...{ command, cwd: '/', env, note: '', hidden: Object.values(secrets) },
    onOutput: (text) => (printed += text),
  });
  expect(await ended).toBe(0);
  expect(printed).toContain('postgres');
  expect(printed).toContain('***');
  expect(printed).not.toMatch(/MIIE|BKcw|ghp_|month/);
});
