import type { ShortcutId } from './shortcutTable.ts';

/** What a feature does for a shortcut. */
export interface ShortcutHandler {
  /** Whether it takes the shortcut now. The command menu asks without an event. */
  when?: (event?: KeyboardEvent) => boolean;
  /** `digit` comes from 1 to 9, for shortcuts with any digit. */
  run: (digit?: number) => void;
}

/** A further entry of the command menu, in the current language. */
export interface PaletteCommand {
  group: string;
  title: string;
  when?: () => boolean;
  run: () => void;
}

// Read at the moment of use, so that the newest functions of a component run without a new
// registration.
type Current<Value> = () => Value;

/** Who handles what, at this moment. */
export interface ShortcutHandlers {
  /** Returns the removal, as does the next one. */
  add: (id: ShortcutId, handler: Current<ShortcutHandler | null | undefined>) => () => void;
  addCommands: (commands: Current<readonly PaletteCommand[]>) => () => void;
  /** The newest first. */
  of: (id: ShortcutId) => ShortcutHandler[];
  commands: () => PaletteCommand[];
}

export function createShortcutHandlers(): ShortcutHandlers {
  const handlers = new Set<{
    id: ShortcutId;
    handler: Current<ShortcutHandler | null | undefined>;
  }>();
  const lists = new Set<{ commands: Current<readonly PaletteCommand[]> }>();

  return {
    add(id, handler) {
      const record = { id, handler };
      handlers.add(record);
      return () => handlers.delete(record);
    },
    addCommands(commands) {
      const record = { commands };
      lists.add(record);
      return () => lists.delete(record);
    },
    of: (id) =>
      [...handlers]
        .filter((record) => record.id === id)
        .flatMap(({ handler }) => handler() ?? [])
        .toReversed(),
    commands: () => [...lists].flatMap(({ commands }) => commands()),
  };
}
