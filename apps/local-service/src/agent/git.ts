import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Nothing of the user's own Git settings may stop or change the commits made here. */
const GIT_SETTINGS = [
  'user.name=Agent',
  'user.email=agent@localhost',
  'commit.gpgSign=false',
  'core.hooksPath=/dev/null',
  'core.quotePath=false',
  'core.autocrlf=false',
].flatMap((setting) => ['-c', setting]);

/** Runs Git without a shell, so that no argument can become a command. */
export async function git(folder: string, ...args: string[]): Promise<string> {
  return (await gitOutput(folder, args)).trim();
}

export interface GitInput {
  /** What the command reads. */
  input?: string;
  env?: Record<string, string>;
}

/** All that a command prints, to the last blank: patches can be long and end in any way. */
export async function gitOutput(
  folder: string,
  args: readonly string[],
  { input, env }: GitInput = {},
): Promise<string> {
  const running = run('git', [...GIT_SETTINGS, ...args], {
    cwd: folder,
    env: { ...process.env, ...env },
    maxBuffer: Infinity,
  });
  running.child.stdin?.end(input);
  return (await running).stdout;
}
