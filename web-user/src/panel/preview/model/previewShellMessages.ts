import { isRecord, textOrEmpty } from '@qd/core/json.ts';
import { cutText } from '@qd/core/text.ts';
import { PREVIEW_FRAME_STATUSES, type PreviewFrameStatus } from './previewView.ts';

// The page that the service puts around a previewed site talks with the panel by window messages. The
// site inside can write such messages too, so each is built anew from checked fields.

const TYPE = 'qd-preview';
const VERSION = 1;
const MAX_PATH_LENGTH = 2048;
const MAX_MARK = 50;

/** The names of the fields are those of the messages. */
export type PreviewShellMessage =
  | { kind: 'status'; status: PreviewFrameStatus; http_status?: number; frame_policy?: string }
  | { kind: 'location'; cross_origin: true }
  | {
      kind: 'location';
      cross_origin: false;
      path: string;
      title?: string;
      /** Elements of the page can be picked. */
      annotatable?: true;
    };

export type AnnotateMessage =
  | {
      kind: 'annotate_pick';
      selector: string;
      /** In pixels of the frame. */
      rect: PreviewRect;
      path: string;
      label?: string;
      snippet?: string;
      /** In percent of the page. */
      pos?: PreviewRect;
    }
  /** Without `rect` the element is gone. */
  | { kind: 'annotate_rect'; selector: string; rect?: PreviewRect }
  | { kind: 'annotate_mark'; n: number }
  | { kind: 'key'; key: 'Escape' }
  | { kind: 'open_window'; path: string }
  | { kind: 'open_window'; url: string };

export interface PreviewRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** What the panel sends, by kind. */
export interface PanelMessages {
  navigate: { path: string };
  annotate: { on: boolean };
  /** Follow the element; without one, follow none. */
  annotate_track: { selector?: string };
  /** Scroll to the element, and answer with its place. */
  annotate_focus: { selector: string };
  annotate_marks: { marks: readonly PreviewMark[] };
}

export interface PreviewMark {
  n: number;
  selector: string;
}

export type PanelMessage<Kind extends keyof PanelMessages = keyof PanelMessages> = {
  type: typeof TYPE;
  v: typeof VERSION;
  kind: Kind;
} & PanelMessages[Kind];

export type PreviewSender = (message: PanelMessage) => void;

/** What the annotation mode offers the frames of the tabs. */
export interface AnnotationBridge {
  /** Null when the frame can't be reached any more. */
  register: (tabId: number, send: PreviewSender | null) => void;
  onAnnotatable: (tabId: number, annotatable: boolean) => void;
  /** `port`: of the tab's development server. */
  onEvent: (tabId: number, port: number, message: AnnotateMessage) => void;
}

/** Between two windows that a site opens. */
const OPEN_PAUSE_MS = 1000;

/**
 * Tells whether a site may open a window now. It can write such messages by itself, and thousands of
 * windows would stop the app.
 */
export function createWindowLimit(): () => boolean {
  let lastMs = -OPEN_PAUSE_MS;
  return () => {
    if (performance.now() - lastMs < OPEN_PAUSE_MS) return false;
    lastMs = performance.now();
    return true;
  };
}

export function makePreviewShellMessage<Kind extends keyof PanelMessages>(
  kind: Kind,
  fields: PanelMessages[Kind],
): PanelMessage<Kind> {
  return { type: TYPE, v: VERSION, kind, ...fields };
}

export function parsePreviewShellMessage(data: unknown): PreviewShellMessage | null {
  if (!isShellMessage(data)) return null;
  switch (data.kind) {
    case 'status':
      return readStatus(data);
    case 'location':
      return readLocation(data);
    default:
      return null;
  }
}

export function parseAnnotateMessage(data: unknown): AnnotateMessage | null {
  if (!isShellMessage(data)) return null;
  const { kind } = data;
  switch (kind) {
    case 'annotate_pick':
      return readPick(data);
    case 'annotate_rect': {
      const selector = readSelector(data);
      const rect = readRect(data.rect);
      return selector ? { kind, selector, ...(rect && { rect }) } : null;
    }
    case 'annotate_mark': {
      const n = Number.isInteger(data.n) ? (data.n as number) : 0;
      return n >= 1 && n <= MAX_MARK ? { kind, n } : null;
    }
    case 'key':
      return data.key === 'Escape' ? { kind, key: data.key } : null;
    case 'open_window': {
      if (isSameOriginPath(data.path)) return { kind, path: data.path };
      const url = cutText(textOrEmpty(data.url), MAX_PATH_LENGTH);
      return /^https?:$/.test(URL.parse(url)?.protocol ?? '') ? { kind, url } : null;
    }
    default:
      return null;
  }
}

function readStatus({
  status,
  http_status: httpStatus,
  frame_policy: framePolicy,
}: Record<string, unknown>): PreviewShellMessage | null {
  const known = PREVIEW_FRAME_STATUSES.find((name) => name === status);
  if (!known) return null;
  return {
    kind: 'status',
    status: known,
    ...(typeof httpStatus === 'number' && { http_status: httpStatus }),
    ...(typeof framePolicy === 'string' && { frame_policy: cutText(framePolicy, 200) }),
  };
}

function readLocation(data: Record<string, unknown>): PreviewShellMessage | null {
  const { cross_origin: isCrossOrigin = false, path, title, annotatable } = data;
  if (isCrossOrigin === true) return { kind: 'location', cross_origin: true };
  if (isCrossOrigin !== false || !isPath(path)) return null;
  return {
    kind: 'location',
    cross_origin: false,
    path,
    ...(typeof title === 'string' && { title: cutText(title, 200) }),
    ...(annotatable === true && { annotatable }),
  };
}

function readPick(data: Record<string, unknown>): AnnotateMessage | null {
  const selector = readSelector(data);
  const rect = readRect(data.rect);
  const { path } = data;
  if (!selector || !rect || !isSameOriginPath(path)) return null;

  const label = cutText(textOrEmpty(data.label), 64);
  const snippet = cutText(textOrEmpty(data.snippet), 200);
  const pos = readRect(data.pos);
  return {
    kind: 'annotate_pick',
    selector,
    rect,
    path,
    ...(label && { label }),
    ...(snippet && { snippet }),
    ...(pos && { pos }),
  };
}

function isShellMessage(data: unknown): data is Record<string, unknown> {
  return isRecord(data) && data.type === TYPE && data.v === VERSION;
}

function readSelector({ selector }: Record<string, unknown>): string {
  return cutText(textOrEmpty(selector), 512);
}

function readRect(value: unknown): PreviewRect | undefined {
  if (!isRecord(value)) return undefined;
  const [x, y, w, h] = [value.x, value.y, value.w, value.h].filter(Number.isFinite) as number[];
  return h === undefined ? undefined : { x: x!, y: y!, w: w!, h };
}

function isPath(value: unknown): value is string {
  return typeof value === 'string' && /^\/(?!\/)/.test(value);
}

function isSameOriginPath(value: unknown): value is string {
  return isPath(value) && value.length <= MAX_PATH_LENGTH;
}
