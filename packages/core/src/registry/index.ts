import { createListeners } from '../listeners.ts';
import type {
  AnySlotContribution,
  CommandEntry,
  DrawerTabDef,
  RegistryEntry,
  SettingsPane,
  SettingsSection,
  ShortcutEntry,
  SlotContribution,
  SlotName,
} from './entries.ts';

/** What features contribute to one kind of place in the interface. */
export interface Registry<Entry extends RegistryEntry> {
  /** Fails when the id is taken. Returns the removal of the entry. */
  register: (entry: Entry) => () => void;
  get: (id: string) => Entry | undefined;
  /** In display order; the identical list until the next change. */
  list: () => readonly Entry[];
  /** Returns the removal of the listener. */
  subscribe: (listener: () => void) => () => void;
}

/** Through these, features add to screens that they don't own. `Node` is what a view draws. */
export interface Registries<Node = unknown> {
  readonly routes: Registry<RegistryEntry>;
  readonly drawerTabs: Registry<DrawerTabDef<Node>>;
  readonly settingsPanes: Registry<SettingsPane<Node>>;
  readonly settingsSections: Registry<SettingsSection<Node>>;
  readonly commands: Registry<CommandEntry>;
  readonly shortcuts: Registry<ShortcutEntry>;
  readonly slots: Registry<AnySlotContribution<Node>>;
}

export function createRegistries<Node = unknown>(): Registries<Node> {
  return {
    routes: createRegistry('routes'),
    drawerTabs: createRegistry('drawerTabs'),
    settingsPanes: createRegistry('settingsPanes'),
    settingsSections: createRegistry('settingsSections'),
    commands: createRegistry('commands'),
    shortcuts: createRegistry('shortcuts'),
    slots: createRegistry('slots'),
  };
}

export function createRegistry<Entry extends RegistryEntry>(name: string): Registry<Entry> {
  // A map keeps its keys in the order in which they came, and sorting keeps equals in place.
  const records = new Map<string, { entry: Entry }>();
  const listeners = createListeners<void>();
  let sorted: readonly Entry[] = [];

  function update(): void {
    sorted = [...records.values()]
      .map(({ entry }) => entry)
      .toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0));
    listeners.emit();
  }

  return {
    register(entry) {
      const { id } = entry;
      if (records.has(id)) throw new Error(`注册表 ${name}：id 重复 ${id}`);
      const record = { entry };
      records.set(id, record);
      update();

      return () => {
        // By now the id may belong to another registration, even of the same entry.
        if (records.get(id) !== record) return;
        records.delete(id);
        update();
      };
    },
    get: (id) => records.get(id)?.entry,
    list: () => sorted,
    subscribe: listeners.add,
  };
}

/** What stands in one of the places. */
export function slotEntries<Node, Name extends SlotName>(
  entries: readonly SlotContribution<Node>[],
  name: Name,
): SlotContribution<Node, Name>[] {
  return entries.filter((entry): entry is SlotContribution<Node, Name> => entry.slot === name);
}
