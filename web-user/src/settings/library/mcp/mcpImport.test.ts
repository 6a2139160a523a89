import { errorText } from '@qd/core/api/errors.ts';
import { describe, expect, it } from 'vitest';
import { isLocalPath, isLocalUrl } from './localTargets.ts';
import { parseMcpJson, readMcpImportFiles } from './mcpImport.ts';

const messageOf = (error: unknown) => errorText(error, 'en');
/** What becomes of one server's configuration: itself, or the reason of its refusal. */
function parse(config: object) {
  try {
    return parseMcpJson(JSON.stringify(config))[0]!;
  } catch (error) {
    return messageOf(error);
  }
}
const SECRET = /plaintext secret/;
const file = (name: string, content: object | string) =>
  new File([typeof content === 'string' ? content : JSON.stringify(content)], name);
const read = (files: File[], taken: string[] = []) =>
  readMcpImportFiles(files, async () => taken).then(
    (servers) => servers.map(({ name }) => name),
    messageOf,
  );

describe('credentials in plain text', () => {
  it.each([
    [['--api-key']],
    [['--api-key=abc']],
    [['--api-key', 'abc']],
    [['--token abc']],
    [['-H', 'Authorization: Bearer abc']],
    [['--header=X-Api-Key: abc']],
    [['serve', `sk-${'a'.repeat(12)}`]],
    [['-e', 'API_KEY=abc']],
    [['https://ann:pass@tea.example']],
    [['--dsn=postgres://ann:pass@db/tea']],
    [['--dsn postgres://ann:pass@db/tea']],
    [['DATABASE_URL=postgres://ann:pass@db/tea']],
    [['mongodb://ann:pass@one:27017,two:27017/tea']],
    [['--url=https://tea.example/?token=abc']],
  ])('refuses %j', (args) => {
    expect(parse({ command: 'npx', args })).toMatch(SECRET);
  });

  it.each([
    [['--api-key', '${API_KEY}']],
    [['--api-key=${api_key}', '--port=80']],
    [['--header=Accept: text/plain']],
    [['-H', 'Authorization: Bearer ${TOKEN}']],
    [['-e', 'API_KEY=${API_KEY}']],
    [['--url=https://tea.example/?token=${TOKEN}&page=2']],
    [['-y', '@tea/server', 'https://tea.example/a=b']],
  ])('takes %j as it is', (args) => {
    expect(parse({ command: 'npx', args })).toMatchObject({ mcp: { command: 'npx', args } });
  });

  it.each([
    [{ command: 'npx --api-key abc' }],
    [{ command: 'npx', env: { NODE_ENV: 'production' } }],
    [{ url: 'https://tea.example', headers: { Authorization: 'Token ${TOKEN}' } }],
    [{ url: 'https://ann@tea.example' }],
    [{ url: 'https://tea.example?key=${KEY}1' }],
    [{ url: `https://tea.example/?x=ghp_${'a'.repeat(12)}` }],
  ])('refuses %j', (config) => {
    expect(parse(config)).toMatch(SECRET);
  });
});

it('keeps what a server needs, and nothing else', () => {
  const headers = { Authorization: ' Bearer ${API_TOKEN} ' };
  const config = { url: ' https://tea.example/mcp?key=${KEY} ', headers, env: { A: '${a}' } };
  expect(parse({ ...config, cwd: 'src', type: 'sse' })).toEqual({
    name: 'tea.example',
    mcp: {
      transport: 'http',
      url: 'https://tea.example/mcp?key=${KEY}',
      headers: { Authorization: 'Bearer ${API_TOKEN}' },
    },
    localOnly: false,
  });
  expect(parse({ cmd: 'npx', args: [], env: {} })).toEqual({
    ...{ name: 'local-mcp', mcp: { transport: 'stdio', command: 'npx' }, localOnly: false },
  });
  // Names that mean something to JavaScript are names all the same.
  const odd = parseMcpJson(
    '\uFEFF{"mcpServers":{"__proto__":{"cmd":"a","env":{"__proto__":"${A}"}}}}',
  );
  expect(JSON.stringify(odd)).toContain(
    '"name":"__proto__","mcp":{"transport":"stdio","command":"a","env":{"__proto__":"${A}"}}',
  );
});

it.each([
  ['{', /Invalid JSON/],
  ['[]', /must be a configuration object/],
  ['{"mcpServers":{}}', /at least one server/],
  ['{"mcpServers":"all"}', /at least one server/],
  [{ mcpServers: Object.fromEntries(Array.from({ length: 65 }, (_, n) => [n, {}])) }, /up to 64/],
  [{ url: 'https://tea.example', command: 'npx' }, /either a URL or a command/],
  [{ name: 'empty' }, /either a URL or a command/],
  [{ command: 'npx', args: 'all' }, /array of strings/],
  [{ command: 'npx', env: { A: 1 } }, /^env must be an object/],
  [{ url: 'ftp://tea.example' }, /Invalid MCP URL/],
  [{ command: 'npx', name: 'my tea' }, /“my tea” can’t be used/],
])('says what is wrong with %j', async (content, reason) => {
  expect(await read([file('a.json', content)])).toMatch(reason);
});

it('reads all files or none, and replaces no server', async () => {
  const tea = file('tea.JSON', { mcpServers: { tea: { command: 'npx' } } });
  const cups = file('cups.json', { name: 'cups', url: 'https://cups.example' });
  expect(await read([tea, cups])).toEqual(['tea', 'cups']);
  expect(await read([tea, cups], ['cups'])).toMatch(/“cups” already exists/);
  expect(await read([tea, tea])).toMatch(/“tea” already exists/);
  expect(await read([tea, file('a.txt', 'a')])).toMatch(/Import a JSON/);
  expect(await read([file('b.json', '{'), file('a.txt', 'a')])).toMatch(/Invalid JSON/);
  const failure = readMcpImportFiles([tea, file('b.json', '{')], async () => []);
  await expect(failure).rejects.toMatchObject({ fileName: 'b.json' });
  expect(await read([file('a.json', '')])).toMatch(/empty/);
  expect(await read(Array.from({ length: 21 }, () => tea))).toMatch(/up to 20 files/);
  const here = file('here.json', { mcpServers: { a: { command: '/usr/bin/a' } } });
  expect(await read([here])).toMatch(/local environment/);
  const flag = file('flag.json', { command: 'npx', args: ['--root=~/tea'] });
  expect(await read([flag])).toMatch(/local environment/);
});

it('tells servers and paths of one computer', () => {
  const urls = 'http://localhost:80 http://[::1]/ https://tea.LOCAL http://172.31.0.1';
  expect(urls.split(' ').filter((url) => !isLocalUrl(url))).toEqual([]);
  const far = 'http://172.32.0.1 localhost https://local.example';
  expect(far.split(' ').filter(isLocalUrl)).toEqual([]);
  const paths = String.raw`/a ~/a .\a ../a C:/a \\host\a FILE:///a`;
  expect(paths.split(' ').filter((path) => !isLocalPath(path))).toEqual([]);
  expect('npx a/b .env ~ann'.split(' ').filter(isLocalPath)).toEqual([]);
});
