import type { MachineOp, MachineTools } from '@qd/contracts/machineSocket.ts';
import type { ToolResult } from '../machines/machineLinks.ts';
import { MAX_FILE_BYTES, type Commit, type WorkFiles } from './projectFiles.ts';

/** Runs a tool on the session's machine, however long that is away in between. */
export type RunTool = <Op extends MachineOp>(
  op: Op,
  input: MachineTools[Op]['input'],
  onOutput?: (text: string) => void,
) => Promise<ToolResult<Op>>;

/** The machine didn't do it: its user has refused, or it failed there. */
export class ToolRefusedError extends Error {
  override name = 'ToolRefusedError';
  readonly result: ToolResult;

  constructor(result: ToolResult) {
    super(textOf(result));
    this.result = result;
  }
}

/** The files of a folder on the user's machine. */
export function createMachineFiles(run: RunTool): WorkFiles {
  async function need<Op extends MachineOp>(op: Op, input: MachineTools[Op]['input']) {
    const result = await run(op, input);
    if (result.status !== 'succeeded' || !result.output) throw new ToolRefusedError(result);
    return result.output as MachineTools[Op]['output'];
  }

  async function read(file: string): Promise<string | undefined> {
    const result = await run('read', { path: file, max_bytes: MAX_FILE_BYTES });
    if (result.error?.code === 'not_found') return undefined;
    if (!result.output) throw new ToolRefusedError(result);
    const { data, size } = result.output;
    const text = Buffer.from(data, 'base64').toString();
    return size > MAX_FILE_BYTES || text.includes('\0') ? undefined : text;
  }

  return {
    read,

    /** Only what lies in the folder itself. */
    async list() {
      const { entries } = await need('ls', { path: '.' });
      return entries.filter(({ kind }) => kind === 'file').map(({ name }) => name);
    },

    async search(words) {
      const pattern = words.map(escaped).join('|');
      return (await need('grep', { pattern })).hits;
    },

    async write(file, change) {
      const data = Buffer.from(change(await read(file))).toString('base64');
      await need('write', { path: file, data });
    },

    async commit(file, message) {
      const name = quoted(file);
      const command = [
        `git add -- ${name}`,
        `git ${IDENTITY} commit --quiet -m ${quoted(message)} -- ${name}`,
        'echo "branch $(git branch --show-current)"',
        `git log -1 --numstat --format='commit %H %h' -- ${name}`,
      ].join(' && ');
      const result = await run('exec', { command });
      if (result.status !== 'succeeded') return { refusal: textOf(result) };
      return readCommit(result.output?.text ?? '');
    },
  };
}

/** The agent's commits don't pass for the user's, nor wait for a passphrase. */
const IDENTITY = '-c user.name=Agent -c user.email=agent@localhost -c commit.gpgSign=false';

/** The shell, or a hook of the project, may have said something in between. */
function readCommit(text: string): Commit {
  const [, branch = ''] = /^branch (.*)$/m.exec(text) ?? [];
  const [, sha = '', shortSha = ''] = /^commit (\w+) (\w+)$/m.exec(text) ?? [];
  const [, added, removed] = /^(\d+)\t(\d+)\t/m.exec(text) ?? [];
  return { sha, shortSha, branch, added: Number(added ?? 0), removed: Number(removed ?? 0) };
}

function escaped(text: string): string {
  return text.replaceAll(/[\\^$.*+?()[\]{}|]/g, '\\$&');
}

/** One word for a shell, whatever stands in it. */
function quoted(text: string): string {
  return `'${text.replaceAll("'", `'\\''`)}'`;
}

/** What the agent reads of a call's end. */
export function textOf({ output, error, status }: ToolResult): string {
  const printed = output && 'text' in output ? output.text : '';
  const text = [printed, error?.message].filter(Boolean).join('\n');
  return text || (status === 'succeeded' ? '' : status);
}
