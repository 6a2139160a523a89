import type { Bounds, Question } from '../../window.ts';
import type { PageTarget } from '../page-control/browserPage.ts';
import type { PageLook } from '../page/watchPage.ts';
import type { Session } from '../protocol.ts';

/** A window that the browser has opened, in either mode. */
export interface NativeWindow {
  /** Its own document, which knows of focus and size, and is asked before it closes. */
  readonly top: { session: Session; targetId: string };
  /** Where the window's page goes. */
  readonly page: PageTarget;
  setTitle: (title: string) => void;
  /** Makes title bar and boxes look like the page. */
  setLook: (look: PageLook) => void;
  focusPage: () => void;
  /** Lets the page know whether anybody can see it. */
  setPageVisible: (on: boolean) => void;
  ask: (question: Omit<Question, 'signal'>, signal?: AbortSignal) => Promise<number>;
  /**
   * Runs a script that no page can touch and awaits its promise. `focused` makes the document believe
   * to have the focus, which the clipboard demands.
   */
  evaluate: (expression: string, options?: { focused: boolean }) => Promise<unknown>;
  clearData: (storageName: string) => Promise<void>;
  /** Null in plain mode. */
  readonly addView: ((partition: string) => NativeView) | null;
  /** The page, or a view's, stopped or began to answer again. */
  onResponding: (listener: (targetId: string, isResponding: boolean) => void) => void;
}

export interface NativeView {
  readonly target: Promise<PageTarget>;
  setBounds: (bounds: Bounds) => void;
  setVisible: (on: boolean) => void;
  remove: () => void;
}
