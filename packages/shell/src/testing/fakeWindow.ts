import { createEmitter } from '../emitter.ts';
import type {
  AppWindow,
  Bounds,
  FolderOptions,
  Question,
  View,
  WindowEvents,
  WindowOptions,
  WindowState,
} from '../window.ts';
import { HIDDEN_WINDOW, stateEvents } from '../windowState.ts';
import type { FakePage } from './fakePage.ts';

export interface FakeWindow extends AppWindow {
  readonly options: WindowOptions;
  readonly page: FakePage;
  readonly views: readonly FakeView[];
  /** The system ignores what the host asks of the window's state until this is false again. */
  isStuck: boolean;
  hasInnerButtons: boolean;
  /** The user or the system changes the state. */
  change: (state: Partial<WindowState>) => void;
  /** The page has drawn for the first time. */
  becomeReady: () => void;
  /** Boxes that wait for the user, oldest first. */
  readonly questions: readonly (Question & { press: (button: number) => void })[];
  readonly folderRequests: readonly (FolderOptions & { choose: (folder: string | null) => void })[];
}

export interface FakeView extends View {
  readonly page: FakePage;
  readonly partition: string;
  readonly bounds: Bounds | null;
  readonly visible: boolean;
}

export interface FakeWindowOptions {
  window: WindowOptions;
  hasViews: () => boolean;
  record: (call: string) => void;
  createPage: (kind: 'window' | 'view') => { page: FakePage; destroy: () => void };
  /** Called when the listeners of `closed` have heard of it. */
  onClosed: () => void;
}

export function createFakeWindow(options: FakeWindowOptions): {
  window: FakeWindow;
  tryClose: () => Promise<boolean>;
} {
  const { record } = options;
  const events = createEmitter<WindowEvents>();
  const { page, destroy: destroyPage } = options.createPage('window');
  const views: FakeView[] = [];
  const questions: (Question & { press: (button: number) => void })[] = [];
  const folderRequests: (FolderOptions & { choose: (folder: string | null) => void })[] = [];
  let state = HIDDEN_WINDOW;
  let isDestroyed = false;
  let closing: Promise<boolean> | null = null;

  function change(next: Partial<WindowState>): void {
    if (isDestroyed) return;
    const before = state;
    state = { ...state, ...next };
    for (const event of stateEvents(before, state)) events.emit(event);
  }

  /** Asked of the system, which does it in a later turn. */
  function ask(call: string, next: Partial<WindowState>): void {
    if (isDestroyed) return;
    record(`window.${call}`);
    queueMicrotask(() => {
      if (!window.isStuck) change(next);
    });
  }

  async function destroy(): Promise<true> {
    await Promise.resolve();
    for (const view of [...views]) view.destroy();
    isDestroyed = true;
    state = HIDDEN_WINDOW;
    for (const question of [...questions]) question.press(question.cancelButton);
    for (const request of [...folderRequests]) request.choose(null);
    destroyPage();
    events.emit('closed');
    options.onClosed();
    return true;
  }

  function tryClose(): Promise<boolean> {
    if (closing) return closing;
    if (!events.ask('close', {})) return Promise.resolve(false);
    // A listener may have closed it for good meanwhile.
    closing ??= destroy();
    return closing;
  }

  function addView(partition: string): FakeView {
    if (isDestroyed) throw new Error('The window is closed.');
    if (!options.hasViews()) throw new Error('This browser shows no views.');
    const { page: viewPage, destroy: destroyViewPage } = options.createPage('view');
    let bounds: Bounds | null = null;
    let isVisible = false;
    const view: FakeView = {
      page: viewPage,
      partition,
      get bounds() {
        return bounds;
      },
      get visible() {
        return isVisible;
      },
      setBounds: (next) => {
        bounds = next;
      },
      setVisible: (on) => {
        isVisible = on;
      },
      destroy() {
        const index = views.indexOf(view);
        if (index === -1) return;
        views.splice(index, 1);
        destroyViewPage();
      },
    };
    views.push(view);
    return view;
  }

  const window: FakeWindow = {
    on: events.on,
    options: options.window,
    page,
    views,
    questions,
    folderRequests,
    isStuck: false,
    hasInnerButtons: false,
    change,
    becomeReady: () => events.emit('ready-to-show'),
    get destroyed() {
      return isDestroyed;
    },
    get state() {
      return state;
    },
    show: () => ask('show', { visible: true }),
    hide: () => ask('hide', { visible: false, focused: false }),
    focus: () => ask('focus', { focused: true }),
    minimize: () => ask('minimize', { minimized: true, focused: false }),
    restore: () => ask('restore', { minimized: false }),
    maximize: () => ask('maximize', { maximized: true }),
    unmaximize: () => ask('unmaximize', { maximized: false }),
    setFullScreen: (on) => ask(`setFullScreen ${on}`, { fullScreen: on }),
    close: () => void tryClose(),
    addView: ({ partition }) => addView(partition),
    ask: (question) =>
      new Promise((resolve, reject) => {
        if (isDestroyed) return reject(new Error('The window is closed.'));
        const open = {
          ...question,
          press(button: number) {
            questions.splice(questions.indexOf(open), 1);
            resolve(button);
          },
        };
        question.signal?.addEventListener('abort', () => open.press(question.cancelButton));
        questions.push(open);
      }),
    pickFolder: (folderOptions = {}) =>
      new Promise((resolve, reject) => {
        if (isDestroyed) return reject(new Error('The window is closed.'));
        const open = {
          ...folderOptions,
          choose(folder: string | null) {
            folderRequests.splice(folderRequests.indexOf(open), 1);
            resolve(folder);
          },
        };
        folderRequests.push(open);
      }),
  };
  return { window, tryClose };
}
