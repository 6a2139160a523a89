import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import type { CommandEntry } from '@qd/core/registry/entries.ts';
import type { Registries } from '@qd/core/registry/index.ts';
import { isComposing } from '#kit/text/composing.ts';
import { digitOf, matchesCombo, normalizeKeys, parseCombo, type ShortcutOs } from './combos.ts';
import type { ShortcutHandlers } from './handlers.ts';
import { isInComposer, keyContext, mayDispatch, type KeyContext } from './keyContext.ts';
import { SHORTCUTS } from './shortcutTable.ts';

/** Shortcuts and commands that features register for the whole app. */
export type ShortcutRegistries = Pick<Registries, 'shortcuts' | 'commands'>;

export interface DispatcherOptions {
  os: ShortcutOs;
  handlers: Pick<ShortcutHandlers, 'of'>;
  /** Whether the help or the command menu is open. */
  isOverlayOpen: () => boolean;
  registries: () => ShortcutRegistries | undefined;
  caps: () => PlatformCaps | undefined;
}

/**
 * Takes key presses of the page and runs what they stand for. A press that somebody has handled
 * already, or that nobody wants, goes on as if nothing had happened.
 */
export function createShortcutDispatcher({
  os,
  handlers,
  isOverlayOpen,
  registries,
  caps,
}: DispatcherOptions): (event: KeyboardEvent) => void {
  const shortcuts = SHORTCUTS.filter(({ display }) => !display).map((row) => ({
    row,
    combos: [...(row.keys ?? []), ...(row.web ?? [])].map((combo) => parseCombo(combo, os)),
  }));

  function dispatch(event: KeyboardEvent): void {
    if (event.defaultPrevented || isComposing(event) || isAltGr(event, os)) return;
    // Looking around in the page takes time, and most keys are typed letters.
    let context: KeyContext | undefined;
    const contextNow = () => (context ??= keyContext(event.target, isOverlayOpen()));

    const run = findHandler(event, contextNow) ?? findCommand(event, contextNow);
    if (!run) return;
    event.preventDefault();
    event.stopPropagation();
    run();
  }

  function findHandler(
    event: KeyboardEvent,
    contextNow: () => KeyContext,
  ): (() => void) | undefined {
    for (const { row, combos } of shortcuts) {
      const combo = combos.find((candidate) => matchesCombo(event, candidate));
      if (!combo || !mayDispatch(row, combo, contextNow())) continue;
      const handler = handlers.of(row.id).find(({ when }) => when?.(event) ?? true);
      if (handler) return () => handler.run(digitOf(event, combo));
    }
    return undefined;
  }

  function findCommand(
    event: KeyboardEvent,
    contextNow: () => KeyContext,
  ): (() => void) | undefined {
    const { shortcuts: entries, commands } = registries() ?? {};
    for (const { id, keys, command: commandId, scope } of entries?.list() ?? []) {
      // The other scopes belong to the features that own them.
      const isServed = scope === 'global' || (scope === 'composer' && isInComposer(event.target));
      const combo = parseCombo(normalizeKeys(keys), os);
      // A command takes no digit, so it can't be bound to any of them.
      const isPressed = combo.code === event.code && matchesCombo(event, combo);
      if (!isServed || !isPressed) continue;
      const command = commands?.get(commandId);
      if (!command || !isCommandAvailable(command, caps())) continue;
      if (mayDispatch({ id }, combo, contextNow())) return () => command.run();
    }
    return undefined;
  }

  return dispatch;
}

export function isCommandAvailable(command: CommandEntry, caps: PlatformCaps | undefined): boolean {
  return (!caps || (command.when?.(caps) ?? true)) && (command.enabled?.() ?? true);
}

/** A character that AltGr puts on another key. Windows reports AltGr as Ctrl and Alt. */
function isAltGr(event: KeyboardEvent, os: ShortcutOs): boolean {
  // On a Mac some browsers give Option that name.
  return os === 'win' && event.getModifierState('AltGraph');
}
