import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, it } from 'vitest';

it('loads nothing of Node’s fetch before the browser starts, which would then start later', async () => {
  const script = `
    await Promise.all([import('./host.ts'), import('@qd/shell/browser/browserShell.ts')]);
    console.log(process.moduleLoadList.filter((name) => name.includes('undici')));
  `;
  const { stdout } = await promisify(execFile)(
    process.execPath,
    ['--input-type=module', '--eval', script],
    { cwd: import.meta.dirname },
  );
  expect(stdout.trim()).toBe('[]');
});
