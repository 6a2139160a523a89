/*
 * Shows the app's icon and menu in the desktop's tray by offering two objects on the message bus,
 * which the desktop reads and calls. `createLinuxTray` returns at once, while exporting the
 * objects, taking a name and registering it with the watcher go on behind it in that order.
 * `active` tells whether that has succeeded. Clicks come back as calls of `Activate` and `Event`,
 * and a new menu is announced by a signal, after which the desktop can fetch the layout again.
 */
import { readFileSync } from 'node:fs';
import dbus from 'dbus-next';
import type { MenuItem } from '../../menu.ts';
import type { Tray, TrayOptions } from '../../system.ts';
import type { Bus, BusTarget } from './dbus.ts';
import { decodePng, type Pixels } from './png.ts';

const ITEM_PATH = '/StatusNotifierItem';
const MENU_PATH = '/MenuBar';
/** The part of the desktop that shows the icons. */
export const TRAY_WATCHER: BusTarget = {
  destination: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};

/** Puts an icon where the desktop keeps such icons. Desktops without such a place show none. */
export function createLinuxTray(bus: Bus | null, appId: string, options: TrayOptions): Tray {
  // Read and decoded right away, so an icon that is missing or of another kind throws to the
  // caller, even without a bus.
  const item = new TrayItem(appId, options, decodePng(readFileSync(options.icon)));
  const menu = new TrayMenu(options.menu ?? []);
  const name = `org.kde.StatusNotifierItem-${process.pid}-1`;
  let isRemoved = false;
  let isActive = false;
  // Does nothing until `add` has something to undo.
  let remove = () => {};

  async function add(): Promise<void> {
    if (!bus) return;
    const { connection } = bus;
    // Both objects are in place before the name is registered, as the desktop may read them as
    // soon as it hears of it.
    connection.export(ITEM_PATH, item);
    connection.export(MENU_PATH, menu);
    await connection.requestName(name, 0);

    // The desktop's panel may start later than the app, or anew.
    const stopWatching = bus.onSignal(
      { interface: 'org.freedesktop.DBus', member: 'NameOwnerChanged' },
      ([changed, , owner]) => {
        if (changed !== TRAY_WATCHER.destination) return;
        // A watcher that left or changed hands doesn't know the icon. It counts as inactive until
        // the new owner, if there is one, has accepted it.
        isActive = false;
        if (owner !== '') void register(bus);
      },
    );
    remove = () => {
      stopWatching();
      connection.unexport(ITEM_PATH, item);
      connection.unexport(MENU_PATH, menu);
      // Fails only with the connection, and the name goes with that as well.
      connection.releaseName(name).catch(() => {});
    };
    // `remove()` may have been called while the name was being requested, when there was nothing
    // to undo yet.
    if (isRemoved) remove();
    else await register(bus);
  }

  async function register({ call }: Bus): Promise<void> {
    try {
      await call(TRAY_WATCHER, 'RegisterStatusNotifierItem', 's', [name]);
      isActive = true;
    } catch {
      // Nobody shows icons here.
    }
  }

  // Without the desktop's bus there is no tray, which `active` says.
  add().catch(() => {});
  return {
    get active() {
      // A registration still under way at removal may set `isActive` afterwards, so both are
      // asked.
      return isActive && !isRemoved;
    },
    setMenu: (items) => menu.show(items),
    remove() {
      isRemoved = true;
      remove();
    },
  };
}

/** The icon as the desktop reads it. */
class TrayItem extends dbus.interface.Interface {
  readonly #options: TrayOptions;
  readonly Category = 'ApplicationStatus';
  readonly Status = 'Active';
  readonly Id: string;
  readonly Title: string;
  readonly IconName = '';
  /**
   * A list of sizes, each with width, height and bytes; this app offers one.
   */
  readonly IconPixmap: unknown[];
  readonly ToolTip: unknown[];
  readonly ItemIsMenu = false;
  readonly Menu = MENU_PATH;

  constructor(id: string, options: TrayOptions, icon: Pixels) {
    super('org.kde.StatusNotifierItem');
    this.#options = options;
    this.Id = id;
    this.Title = options.tooltip;
    this.IconPixmap = [[icon.width, icon.height, toArgb(icon.rgba)]];
    this.ToolTip = ['', [], options.tooltip, ''];
  }

  Activate(): void {
    // The desktop sends the place of the click along, which isn't needed here.
    this.#options.onClick();
  }
}

// The bus offers just what is named here. The names must match the class's members, and the
// signatures the shape of their values.
TrayItem.configureMembers({
  properties: {
    ...readable('s', ['Category', 'Status', 'Id', 'Title', 'IconName']),
    ...readable('a(iiay)', ['IconPixmap']),
    ...readable('(sa(iiay)ss)', ['ToolTip']),
    ...readable('b', ['ItemIsMenu']),
    ...readable('o', ['Menu']),
  },
  methods: { Activate: { inSignature: 'ii' } },
});

type Layout = [id: number, properties: Record<string, dbus.Variant>, children: dbus.Variant[]];

/**
 * Children are variants, because a signature can't contain itself.
 */
const LAYOUT = '(ia{sv}av)';
const ROOT_ID = 0;

/** The icon's menu. An item's id is its place in the list, counted from 1. */
class TrayMenu extends dbus.interface.Interface {
  #items: readonly MenuItem[];
  /**
   * Rises with each new menu, so that the desktop can tell an old layout from the current one.
   */
  #revision = 1;
  readonly Version = 3;
  readonly Status = 'normal';

  constructor(items: readonly MenuItem[]) {
    super('com.canonical.dbusmenu');
    this.#items = items;
  }

  show(items: readonly MenuItem[]): void {
    this.#items = items;
    this.#revision += 1;
    // After the items and the revision are set, since the signal carries the revision and the
    // desktop may ask for the layout in return.
    this.LayoutUpdated();
  }

  #layoutOf(id: number): Layout {
    // Item 1 is at index 0. For an id past the end there is no item, and the answer has empty
    // properties instead of failing.
    const item = this.#items[id - 1];
    if (id !== ROOT_ID) return [id, item ? propertiesOf(item) : {}, []];
    const children = this.#items.map((_, index) => this.#layoutOf(index + 1));
    return [
      ROOT_ID,
      { 'children-display': new dbus.Variant('s', 'submenu') },
      children.map((child) => new dbus.Variant(LAYOUT, child)),
    ];
  }

  GetLayout(parentId: number): [number, Layout] {
    // The wanted depth and property names are ignored: the menu has a single level and few
    // properties, so all of it is sent.
    return [this.#revision, this.#layoutOf(parentId)];
  }

  GetGroupProperties(ids: number[]): unknown[] {
    // No ids means all items. With three items that is 1, 2 and 3, without the root.
    const wanted = ids.length > 0 ? ids : this.#items.map((_, index) => index + 1);
    return wanted.map((id) => this.#layoutOf(id).slice(0, 2));
  }

  Event(id: number, type: string): void {
    const item = this.#items[id - 1];
    // Hovering and opening arrive here as well. Separators, standard items and unknown ids do
    // nothing.
    if (type === 'clicked' && item?.type === 'item') item.click();
  }

  AboutToShow(): boolean {
    // Nothing to refresh before opening, as `show` announces each change itself.
    return false;
  }

  /** A signal: the library sends what it returns. */
  LayoutUpdated(): [number, number] {
    return [this.#revision, ROOT_ID];
  }
}

TrayMenu.configureMembers({
  properties: { ...readable('u', ['Version']), ...readable('s', ['Status']) },
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: `u${LAYOUT}` },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    Event: { inSignature: 'isvu' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
  },
  signals: { LayoutUpdated: { signature: 'ui' } },
});

function readable(
  signature: string,
  names: readonly string[],
): Record<string, dbus.interface.PropertyOptions> {
  // `readable('b', ['ItemIsMenu'])` gives `{ ItemIsMenu: { signature: 'b', access: 'read' } }`.
  return Object.fromEntries(names.map((name) => [name, { signature, access: 'read' }]));
}

function propertiesOf(item: MenuItem): Record<string, dbus.Variant> {
  if (item.type === 'separator') return { type: new dbus.Variant('s', 'separator') };
  // An underscore would mark the next letter as a shortcut.
  const label = item.type === 'standard' ? item.role : item.label.replaceAll('_', '__');
  return { label: new dbus.Variant('s', label) };
}

/** The order of bytes that the desktop wants. */
function toArgb(rgba: Uint8Array): Buffer {
  // A new buffer, so the decoded pixels stay as they are.
  const argb = Buffer.alloc(rgba.length);
  for (let start = 0; start < rgba.length; start += 4) {
    // Alpha moves from the fourth place to the first, and the three colours follow in their order.
    argb[start] = rgba[start + 3]!;
    argb.set(rgba.subarray(start, start + 3), start + 1);
  }
  return argb;
}
