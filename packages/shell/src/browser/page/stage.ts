/*
 * Builds a document that holds several web pages side by side, each in a frame kept under a name.
 * Calls come in through the returned object and look the frame up by that name. What happens in
 * the frames goes back through the report queue, which `next` empties. A permission request is
 * reported with an id and stays open until it is answered by that id, while page dialogs are
 * settled here by a box, without a report. The first frame added becomes the main one and is
 * treated differently from those after it.
 */
import type { Bounds } from '../../window.ts';
import type { Texts } from '../texts.ts';
import type { BoxAnswer, BoxQuestion } from './questionBox.ts';
import type { ReportQueue } from './reportQueue.ts';
import type { PageLook } from './watchPage.ts';

/** What happens around the frames, by the name of the frame. */
export type StageReport =
  | { type: 'responding'; frame: string; on: boolean }
  | { type: 'permission'; id: number; frame: string; permission: string; url: string };

/** The window's own document in isolated mode. */
export interface Stage {
  next: ReportQueue<StageReport>['next'];
  /** Empty and invisible at first. */
  addFrame: (name: string, partition: string, startUrl: string) => void;
  removeFrame: (name: string) => void;
  place: (name: string, bounds: Bounds) => void;
  setVisible: (name: string, on: boolean) => void;
  setMuted: (name: string, on: boolean) => void;
  reload: (name: string) => void;
  focus: (name: string) => void;
  answerPermission: (id: number, isAllowed: boolean) => void;
  clearData: (partition: string) => Promise<void>;
  setTitle: (title: string) => void;
  setLook: (look: PageLook) => void;
  /**
   * Gives the index of the pressed button in the question's list.
   */
  ask: (question: BoxQuestion) => Promise<number>;
  cancelQuestions: () => void;
}

/** What is used here of a browser's element for pages of their own. */
interface ControlledFrame extends HTMLElement {
  src: string;
  reload: () => void;
  setAudioMuted: (on: boolean) => void;
  clearData: (since: { since: number }, kinds: Record<string, boolean>) => Promise<void>;
}

interface PermissionRequest extends Event {
  permission: string;
  request: { url?: string; allow: () => void; deny: () => void };
}

interface FrameDialog extends Event {
  messageType: 'alert' | 'confirm' | 'prompt';
  messageText: string;
  dialog: { ok: (text?: string) => void; cancel: () => void };
}

/**
 * Shows the interface and the views above it as frames that can't reach each other, and the app's
 * boxes above them all. Pages get this function's source: it must stand alone.
 */
export function createStage(
  makeQueue: () => ReportQueue<StageReport>,
  showBox: (question: BoxQuestion) => Promise<BoxAnswer>,
  boxTexts: Texts,
): Stage {
  const { report, next } = makeQueue();
  const frames = new Map<string, ControlledFrame>();
  // Requests still open, by the id in their report. The browser's object can't cross to the
  // runtime, so only the id does.
  const permissions = new Map<number, PermissionRequest['request']>();
  // Counts over all frames, so an id alone names a request. The first is 1.
  let lastId = 0;
  let mainFrame: ControlledFrame | null = null;

  // Gives a frame without an address and outside the document, so that callers can add listeners
  // before anything loads. It fills the window until `place` gives it other bounds.
  function createFrame(partition: string): ControlledFrame {
    const frame = document.createElement('controlledframe') as ControlledFrame;
    frame.setAttribute('partition', partition);
    frame.style.cssText = 'position:absolute;border:0;left:0;top:0;width:100vw;height:100vh';
    return frame;
  }

  /** Tab must not lead out of the interface to the title bar's buttons. */
  function createEdge(): HTMLElement {
    const edge = document.createElement('div');
    edge.tabIndex = 0;
    // One edge lies on each side of the main frame, so both Tab and Shift+Tab out of it end up
    // back inside.
    edge.addEventListener('focus', () => mainFrame?.focus());
    return edge;
  }

  /** `alert`, `confirm` and `prompt` of a frame's pages. */
  function answerDialogs(frame: ControlledFrame): void {
    // These three belong to the document now in the frame. A new top-level load resets them, while
    // loads of frames inside the page leave them alone.
    let host = '';
    let count = 0;
    let isStopped = false;
    frame.addEventListener('loadcommit', (event) => {
      const { url, isTopLevel } = event as Event & { url: string; isTopLevel: boolean };
      if (!isTopLevel) return;
      host = URL.parse(url)?.host ?? '';
      count = 0;
      isStopped = false;
    });
    frame.addEventListener('dialog', (event) => {
      const { messageType, messageText, dialog } = event as FrameDialog;
      // Keeps the page's dialog open until `dialog` is answered below, after the box has closed.
      event.preventDefault();
      if (isStopped) return dialog.cancel();
      count += 1;
      const buttons = messageType === 'alert' ? [boxTexts.ok] : [boxTexts.cancel, boxTexts.ok];
      // The index that the extra button gets when it is appended. For `alert`, OK is 0 and this is
      // 1; for `confirm`, Cancel is 0, OK is 1 and this is 2. The first box since a load lacks
      // that button, so its answer can't match.
      const stop = buttons.length;
      void showBox({
        // Else a page could pass its box off as one of the app's.
        source: frame === mainFrame ? '' : boxTexts.pageSays.replace('{host}', host),
        message: messageText,
        buttons: count > 1 ? [...buttons, boxTexts.stopBoxes] : buttons,
        defaultButton: buttons.length - 1,
        cancelButton: 0,
        ...(messageType === 'prompt' && { field: '' }),
      }).then(({ button, text }) => {
        // The extra button also cancels the dialog at hand, as its index is not that of OK. Later
        // ones are then cancelled without a box until the next top-level load.
        isStopped = button === stop;
        if (button === buttons.length - 1) dialog.ok(text);
        else dialog.cancel();
      });
    });
  }

  // Put in as neighbours; `addFrame` later sets the main frame between them, right after the
  // body's first element.
  document.body.append(createEdge(), createEdge());
  const titleBar = document.createElement('meta');
  titleBar.name = 'theme-color';
  document.head.append(titleBar);

  return {
    next,
    addFrame(name, partition, startUrl) {
      const frame = createFrame(partition);
      frame.addEventListener('newwindow', (event) => {
        event.preventDefault();
        // Pages in a frame get no windows of their own.
        (event as Event & { window: { discard: () => void } }).window.discard();
      });
      frame.addEventListener('permissionrequest', (event) => {
        const { permission, request } = event as PermissionRequest;
        // Without this the browser would settle the request itself once the listener returns.
        event.preventDefault();
        lastId += 1;
        permissions.set(lastId, request);
        report({ type: 'permission', id: lastId, frame: name, permission, url: request.url ?? '' });
      });
      for (const type of ['unresponsive', 'responsive']) {
        frame.addEventListener(type, () =>
          report({ type: 'responding', frame: name, on: type === 'responsive' }),
        );
      }
      answerDialogs(frame);
      // Set only after all listeners are there, so that the first load is noticed too.
      frame.src = startUrl;
      frames.set(name, frame);
      if (mainFrame) {
        // Unlike `display: none`, this keeps the frame laid out, so `place` works on it before it
        // is shown.
        frame.style.visibility = 'hidden';
        document.body.append(frame);
      } else {
        mainFrame = frame;
        document.body.firstElementChild?.after(frame);
      }
    },
    removeFrame(name) {
      frames.get(name)?.remove();
      frames.delete(name);
    },
    place(name, { x, y, width, height }) {
      // For an unknown name the values go into a throwaway object, and nothing happens.
      Object.assign(frames.get(name)?.style ?? {}, {
        left: `${x}px`,
        top: `${y}px`,
        width: `${width}px`,
        height: `${height}px`,
      });
    },
    setVisible(name, on) {
      const frame = frames.get(name);
      if (frame) frame.style.visibility = on ? 'visible' : 'hidden';
    },
    setMuted: (name, on) => frames.get(name)?.setAudioMuted(on),
    reload: (name) => frames.get(name)?.reload(),
    focus(name) {
      const frame = frames.get(name);
      // After a click into another frame, the document still takes this one for the one with the focus.
      frame?.blur();
      frame?.focus();
    },
    answerPermission(id, isAllowed) {
      const request = permissions.get(id);
      // Forgotten before it is answered, so a second answer to the same id does nothing.
      permissions.delete(id);
      if (isAllowed) request?.allow();
      else request?.deny();
    },
    async clearData(partition) {
      // A partition is reached only through a frame in it.
      const frame = createFrame(partition);
      frame.style.visibility = 'hidden';
      // Listens before the address is set, or the event could pass unheard and the wait would
      // never end.
      const loaded = new Promise((resolve) => frame.addEventListener('loadstop', resolve));
      frame.src = 'about:blank';
      document.body.append(frame);
      await loaded;
      const kinds = ['cookies', 'localStorage', 'indexedDB', 'fileSystems', 'cache'];
      const everything = Object.fromEntries(kinds.map((kind) => [kind, true]));
      // Counted from time 0, so data of any age goes.
      await frame.clearData({ since: 0 }, everything);
      frame.remove();
    },
    setTitle: (title) => {
      document.title = title;
    },
    setLook({ background, colorScheme }) {
      document.body.style.background = background;
      document.documentElement.style.colorScheme = colorScheme;
      titleBar.content = background;
    },
    ask: async (question) => (await showBox(question)).button,
    cancelQuestions() {
      for (const box of document.querySelectorAll('dialog')) {
        // A dispatched event closes nothing by itself: it is the box's own listener that has to
        // act on it.
        box.dispatchEvent(new Event('cancel', { cancelable: true }));
      }
    },
  };
}
