import type { CommandOutput } from '@qd/contracts/machineSocket.ts';
import { startCommand, type CommandOptions } from './command.ts';
import { createOutput } from './output.ts';

/** The commands of one session that run in the background. */
export interface Shells {
  readonly running: number;
  start: (options: Omit<CommandOptions, 'onOutput'>) => string;
  /** What it has printed since it was last asked. Undefined: no such command. */
  read: (id: string) => (CommandOutput & { running: boolean }) | undefined;
  /** Resolves with its exit code, null after a signal. */
  ended: (id: string) => Promise<number | null>;
  /** False: it had ended already. Undefined: no such command. */
  kill: (id: string) => boolean | undefined;
  killAll: () => number;
}

interface Shell {
  isRunning: boolean;
  exitCode: number | null;
  output: ReturnType<typeof createOutput>;
  ended: Promise<number | null>;
  stop: () => void;
}

/** Ended ones wait for the agent to read their end, but not all of them for ever. */
const MAX_ENDED = 20;

export function createShells(onChange: () => void): Shells {
  const shells = new Map<string, Shell>();
  const running = () => [...shells.values()].filter(({ isRunning }) => isRunning);

  function forgetOldest(): void {
    const ended = [...shells].filter(([, { isRunning }]) => !isRunning);
    for (const [id] of ended.slice(0, -MAX_ENDED)) shells.delete(id);
  }

  function kill(shell: Shell): boolean {
    const { isRunning } = shell;
    if (isRunning) shell.stop();
    return isRunning;
  }

  return {
    get running() {
      return running().length;
    },
    start(options) {
      const id = `sh_${crypto.randomUUID().slice(0, 8)}`;
      const output = createOutput();
      const command = startCommand({ ...options, onOutput: output.append });
      const ended = command.ended
        .catch((error: Error) => {
          output.append(error.message);
          return null;
        })
        .then((exitCode) => {
          Object.assign(shell, { isRunning: false, exitCode });
          forgetOldest();
          onChange();
          return exitCode;
        });
      const shell: Shell = { isRunning: true, exitCode: null, output, ended, stop: command.stop };
      shells.set(id, shell);
      onChange();
      return id;
    },
    read(id) {
      const shell = shells.get(id);
      return (
        shell && { ...shell.output.take(), running: shell.isRunning, exit_code: shell.exitCode }
      );
    },
    ended: async (id) => shells.get(id)?.ended ?? null,
    kill(id) {
      const shell = shells.get(id);
      return shell && kill(shell);
    },
    killAll: () => running().filter(kill).length,
  };
}
