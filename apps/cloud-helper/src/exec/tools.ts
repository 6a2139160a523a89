import { lstat, open, readdir } from 'node:fs/promises';
import path from 'node:path';
import type {
  CommandOutput,
  MachineFolderEntry,
  MachineOp,
  MachineTools,
} from '@qd/contracts/machineSocket.ts';
import { startCommand } from './command.ts';
import type { CommandEnv } from './environment.ts';
import type { Guard } from './guard.ts';
import { createOutput, MAX_OUTPUT } from './output.ts';
import { isWithin, READ_REAL } from './realPath.ts';
import { writeWhole } from './writeWhole.ts';
import { search } from './search.ts';
import type { Shells } from './shells.ts';
import { failed, ToolFailure } from './toolFailure.ts';

export interface ToolContext {
  guard: Guard;
  shells: Shells;
  /** Of a command that begins now. */
  env: () => Promise<CommandEnv>;
  /** What no output of a command shows. */
  hidden: readonly string[];
  /** Aborted with the `ToolFailure` that the call then ends with. */
  signal: AbortSignal;
  onOutput: (text: string) => void;
}

type Tools = {
  [Op in MachineOp]: (
    input: MachineTools[Op]['input'],
    context: ToolContext,
  ) => Promise<MachineTools[Op]['output']>;
};

const MAX_READ_BYTES = 8 * 1024 * 1024;
const MAX_ENTRIES = 5_000;
const DEFAULT_HITS = 200;
const MAX_HITS = 2_000;
const DEFAULT_TIMEOUT_MS = 120_000;
const MAX_TIMEOUT_MS = 3_600_000;

/** What a machine does for an agent. Failures are `ToolFailure` or the system's own. */
export const tools: Tools = {
  async read({ path: name, max_bytes = MAX_READ_BYTES }, { guard }) {
    const file = await guard.file(name, 'read');
    await using handle = await open(file, READ_REAL);
    const found = await handle.stat();
    if (found.isDirectory()) throw failed('is_folder', `${file} is a folder.`);
    if (!found.isFile()) throw failed('no_file', `${file} is no regular file.`);
    const bytes = Buffer.alloc(Math.min(found.size, max_bytes, MAX_READ_BYTES));
    const { bytesRead } = await handle.read(bytes, 0, bytes.length, 0);
    return { data: bytes.toString('base64', 0, bytesRead), size: found.size };
  },

  async write({ path: name, data }, { guard, signal }) {
    const file = await guard.file(name, 'write');
    signal.throwIfAborted();
    return { existed: await writeWhole(file, Buffer.from(data, 'base64')) };
  },

  async ls({ path: name }, { guard }) {
    const folder = await guard.file(name, 'read');
    const found = await readdir(folder, { withFileTypes: true });
    const entries = found.slice(0, MAX_ENTRIES).map(async (entry): Promise<MachineFolderEntry> => {
      if (entry.isDirectory()) return { name: entry.name, kind: 'folder' };
      if (!entry.isFile()) return { name: entry.name, kind: 'other' };
      const file = await lstat(path.join(folder, entry.name)).catch(() => undefined);
      return { name: entry.name, kind: 'file', size: file?.size };
    });
    return { entries: await Promise.all(entries) };
  },

  async grep({ pattern, path: name = '.', max_hits = DEFAULT_HITS }, { guard, signal }) {
    const target = await guard.file(name, 'read');
    const maxHits = Math.min(max_hits, MAX_HITS);
    const { hits, truncated } = await search({
      target,
      pattern,
      maxHits,
      signal,
      skips: guard.hides,
    });
    const shorten = (file: string) =>
      isWithin(guard.root, file) ? path.relative(guard.root, file) : file;
    return {
      hits: hits.map((hit) => ({ ...hit, path: shorten(hit.path) })),
      ...(truncated && { truncated }),
    };
  },

  async exec({ command, cwd, timeout_ms = DEFAULT_TIMEOUT_MS, background = false }, context) {
    const { guard, shells, env, hidden, signal } = context;
    const folder = await guard.command(command, cwd);
    const options = { command, cwd: folder, ...(await env()), hidden };
    signal.throwIfAborted();
    if (background) return { text: '', exit_code: null, shell_id: shells.start(options) };

    const output = createOutput();
    let toStream = MAX_OUTPUT;
    // Throws for a time that is none, so it stands before the start: nobody could stop that command.
    const timeout = AbortSignal.timeout(Math.min(timeout_ms, MAX_TIMEOUT_MS));
    const { ended, stop } = startCommand({
      ...options,
      onOutput(text) {
        output.append(text);
        if (toStream > 0) context.onOutput(text.slice(0, toStream));
        toStream -= text.length;
      },
    });
    const end = AbortSignal.any([signal, timeout]);
    end.addEventListener('abort', stop);
    const exit_code = await ended;
    const result: CommandOutput = { ...output.take(), exit_code };
    if (signal.aborted) {
      throw new ToolFailure({ ...(signal.reason as ToolFailure).result, output: result });
    }
    if (timeout.aborted) throw new ToolFailure({ status: 'timed_out', output: result });
    if (exit_code !== 0) throw new ToolFailure({ status: 'failed', output: result });
    return result;
  },

  async bash_output({ shell_id }, { shells }) {
    return shells.read(shell_id) ?? noShell(shell_id);
  },

  async kill_shell({ shell_id }, { shells }) {
    return { killed: shells.kill(shell_id) ?? noShell(shell_id) };
  },
};

function noShell(id: string): never {
  throw failed('not_found', `No background command is called ${id}.`);
}
