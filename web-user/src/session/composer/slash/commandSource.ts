import type { ListSlashCommandsRequest, SlashCommand } from '@qd/contracts/slashCommand.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { errorTextPair } from '#app/services/errorText.ts';
import type { TextPair } from '@qd/core/text.ts';

/** Whose commands a composer offers. */
export type SlashContext = Omit<ListSlashCommandsRequest, 'lang'>;

export interface SlashCommandSource {
  /** Another one where the commands may be others. */
  readonly key: string;
  load: () => Promise<readonly SlashCommand[]>;
}

function slashCommandSource(call: ApiClient['call'], context: SlashContext): SlashCommandSource {
  const { session_id, workspace_id, project_id, harness } = context;
  const { runner_machine_id, exec_machine_id } = context;
  const parts = [session_id, workspace_id, project_id, harness, runner_machine_id, exec_machine_id];
  return {
    key: JSON.stringify(parts),
    async load() {
      const { commands } = await call('session.ListSlashCommands', {
        ...context,
        lang: 'zh',
      });
      return commands;
    },
  };
}

/** The same source for as long as the context says the same. */
export function useSlashCommandSource(context: SlashContext): SlashCommandSource {
  const { call } = useAppServices().api;
  const source = slashCommandSource(call, context);
  // oxlint-disable-next-line react/exhaustive-deps -- the key tells all of the context
  return useMemo(() => source, [source.key, call]);
}

export type LoadedCommands =
  | { state: 'none' }
  | { state: 'loading' }
  | { state: 'loaded'; commands: readonly SlashCommand[] }
  | { state: 'failed'; error: TextPair };

/** Loads the commands of a source when they are first asked for, and again after a failure. */
export function useCommandLoader(source: SlashCommandSource | undefined): {
  loaded: LoadedCommands;
  ensure: () => void;
} {
  const [held, setHeld] = useState<{ key?: string; loaded: LoadedCommands }>({
    loaded: { state: 'none' },
  });
  const loaded: LoadedCommands = held.key === source?.key ? held.loaded : { state: 'none' };

  function ensure(): void {
    if (!source || loaded.state === 'loading' || loaded.state === 'loaded') return;
    const { key } = source;
    const settle = (result: LoadedCommands) =>
      setHeld((now) => (now.key === key ? { key, loaded: result } : now));
    setHeld({ key, loaded: { state: 'loading' } });
    source.load().then(
      (commands) => settle({ state: 'loaded', commands }),
      (error: unknown) => settle({ state: 'failed', error: errorTextPair(error) }),
    );
  }
  return { loaded, ensure };
}
