import { lookUp } from '../lookUp.ts';
import type { PlatformCaps } from '../platform/platform.ts';
import type { DrawerTabDef } from '../registry/entries.ts';
import type { Registry } from '../registry/index.ts';
import { selectDrawer, type DrawerStore, type DrawerTabParams } from '../stores/drawer.ts';
import type { CommandBus } from './index.ts';
import type { DrawerOpenPayload } from './topics.ts';

const DRAWER_MAX_TABS = 8;

const REQUIRED_ID_PARAMS = { subagent: 'toolCallId', plan: 'planId' };

export interface DrawerCommandOptions {
  bus: CommandBus;
  registries: { drawerTabs: Pick<Registry<DrawerTabDef>, 'list'> };
  stores: { drawer: DrawerStore };
  /** The capabilities of this moment. */
  caps: () => PlatformCaps;
}

export class DrawerTabUnavailableError extends Error {
  override name = 'DrawerTabUnavailableError';
  readonly type: string;

  constructor(type: string) {
    super(`抽屉标签页 ${type} 没有登记或当前端不支持`);
    this.type = type;
  }
}

/** Answers `drawer.open` and `drawer.close`. Returns the removal of both handlers. */
export function registerDrawerCommands(options: DrawerCommandOptions): () => void {
  const { bus, stores } = options;
  const removeOpen = bus.handle('drawer.open', (payload) => openDrawerTab(options, payload));
  try {
    const removeClose = bus.handle('drawer.close', (payload) =>
      stores.drawer.setOpen(drawerSessionKey(payload), false),
    );
    return () => {
      removeClose();
      removeOpen();
    };
  } catch (error) {
    removeOpen();
    throw error;
  }
}

function openDrawerTab(
  { registries, stores, caps }: DrawerCommandOptions,
  payload: DrawerOpenPayload,
): void {
  const { type } = payload;
  const definition = findDrawerTabDef(registries.drawerTabs.list(), type, caps());
  if (!definition) throw new DrawerTabUnavailableError(type);
  const idParam = lookUp(REQUIRED_ID_PARAMS, type);
  if (idParam && typeof payload[idParam] !== 'string') {
    throw new Error(`drawer.open ${type} 缺少标识`);
  }

  const multiple = definition.multiple ?? false;
  const id = multiple ? drawerTabId(payload) : type;
  const sessionKey = drawerSessionKey(payload);
  const held = selectDrawer(sessionKey)(stores.drawer.getState()).tabs.find((tab) => tab.id === id);
  const asked = drawerTabParams(payload);
  // With the held record, asking for the same thing twice changes nothing.
  const params = held && canonicalJson(held.params) === canonicalJson(asked) ? held.params : asked;
  stores.drawer.openTab(sessionKey, { id, type, params }, { multiple, maxTabs: DRAWER_MAX_TABS });
}

/** The first tab of the type that this platform offers. */
export function findDrawerTabDef<Def extends DrawerTabDef>(
  definitions: readonly Def[],
  type: string,
  caps: PlatformCaps,
): Def | undefined {
  return definitions.find((tab) => tab.type === type && (tab.when?.(caps) ?? true));
}

/** The drawer that a command means; without a session the one under the empty key. */
function drawerSessionKey({ sessionId }: { sessionId?: string }): string {
  return sessionId ?? '';
}

function drawerTabParams({
  type: _type,
  sessionId: _sessionId,
  ...params
}: DrawerOpenPayload): DrawerTabParams {
  return Object.fromEntries(Object.entries(params).filter(([, value]) => value !== undefined));
}

/** What tells a tab apart from others of its type, for types that allow several. */
function drawerTabId(payload: DrawerOpenPayload): string {
  switch (payload.type) {
    case 'subagent':
      return `subagent:${payload.toolCallId}`;
    case 'preview':
      return `preview:${payload.tabId ?? payload.url ?? ''}`;
    case 'plan':
      return `plan:${payload.planId}`;
    default:
      return `${payload.type}:${canonicalJson(drawerTabParams(payload))}`;
  }
}

/** JSON with sorted keys, so that equal values give equal texts. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null';

  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .toSorted(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`);
  return `{${members.join(',')}}`;
}
