import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { helperBinary } from './helperBinary.ts';
import { createLineReader } from './lineReader.ts';
import { spawnHelper } from './spawnHelper.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'qd-helper-'));
});
afterEach(() => rm(folder, { recursive: true }));

async function program(script: string, name = 'cloud-helper'): Promise<string> {
  const file = path.join(folder, name);
  await writeFile(file, `#!/bin/sh\n${script}\n`);
  await chmod(file, 0o755);
  return file;
}

describe('a program', () => {
  /** Runs one to its end. */
  async function run(file: string, input?: string) {
    const log: string[] = [];
    const lines: string[] = [];
    const exits: unknown[] = [];
    const helper = spawnHelper(file, (line) => log.push(line));
    helper.onLine((line) => lines.push(line));
    if (input !== undefined) helper.write(input);
    await new Promise<void>((resolve) => {
      helper.onExit((...how) => {
        exits.push(how);
        resolve();
      });
    });
    // A second report would come now.
    await new Promise((resolve) => setTimeout(resolve, 20));
    return { helper, log, lines, exits };
  }

  it('is read and written line by line, and its private keys stay out of the log', async () => {
    const key = 'PRIVATE KEY';
    const file = await program(`
      read line; echo "got $line"; printf 'one\\ntwo\\n'
      printf 'started\\r\\n-----BEGIN ${key}-----\\nabc\\n-----END ${key}-----\\nend\\n' >&2
      exit 3`);
    const { helper, log, lines, exits } = await run(file, '数据\n');
    expect(lines).toEqual(['got 数据', 'one', 'two']);
    expect(log).toEqual(['[cloud-helper] started', '[cloud-helper] ***', '[cloud-helper] end']);
    expect(exits).toEqual([[3, null]]);

    helper.onExit((...how) => exits.push(how));
    helper.write('too late');
    expect(exits).toHaveLength(2);
  });

  it('has ended when it ends, whatever still holds its output', async () => {
    const { exits, lines } = await run(await program('sleep 90 & echo $!; exit 1'));
    expect(exits).toEqual([[1, null]]);
    // Fails when it has ended by now.
    process.kill(Number(lines[0]));
  });

  it('that is missing ends once', async () => {
    const { exits, log } = await run(path.join(folder, 'none'));
    expect([exits, log]).toEqual([[[null, null]], ['[cloud-helper] 进程错误：ENOENT']]);
  });

  it('is found beside the installed app, or where a developer has it', async () => {
    const options = { packaged: false, distDir: folder, arch: 'x64', platform: 'linux' as const };
    const find = (own: { packaged?: boolean; env?: NodeJS.ProcessEnv }) =>
      helperBinary({ ...options, execPath: path.join(folder, 'app'), env: {}, ...own });
    const [own, other] = [await program(''), await program('', 'other')];
    await writeFile(path.join(folder, 'text'), '');

    expect(find({ packaged: true, env: { QD_HELPER_BIN: other } })).toBe(own);
    expect(find({})).toBeNull();
    const env = { QD_HELPER_BIN: path.join(folder, 'text'), CLOUD_HELPER_BIN: other };
    expect(find({ env })).toBe(other);
  });
});

it('drops a line that is too long, and only that', () => {
  const read: string[] = [];
  const add = createLineReader({
    maxLength: 4,
    onLine: (line) => read.push(line),
    onTooLong: () => read.push('too long'),
  });
  for (const text of ['ab', 'cd\nabc', 'de', 'f', 'g\nx\n', '12345\n', '1234', '\n']) add(text);
  expect(read).toEqual(['abcd', 'too long', 'x', '12345', '1234']);
});
