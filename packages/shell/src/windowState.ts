import type { WindowEvents, WindowState } from './window.ts';

type StateEvent = {
  [Type in keyof WindowEvents]: WindowEvents[Type] extends void ? Type : never;
}[keyof WindowEvents];

export const HIDDEN_WINDOW: WindowState = {
  visible: false,
  focused: false,
  minimized: false,
  maximized: false,
  fullScreen: false,
};

const EVENTS: readonly [key: keyof WindowState, on: StateEvent, off: StateEvent][] = [
  ['visible', 'show', 'hide'],
  ['fullScreen', 'enter-full-screen', 'leave-full-screen'],
  ['maximized', 'maximize', 'unmaximize'],
  ['focused', 'focus', 'blur'],
];

/** The events that tell of the way from one state to the next. */
export function stateEvents(before: WindowState, after: WindowState): StateEvent[] {
  return EVENTS.filter(([key]) => before[key] !== after[key]).map(([key, on, off]) =>
    after[key] ? on : off,
  );
}
