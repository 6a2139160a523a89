import { mkdtemp, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { ScreenCaptureResult } from '@qd/core/ipc/records.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { System } from '@qd/shell/system.ts';
import type { AppWindow } from '@qd/shell/window.ts';
import type { ConsentDialog } from '../window/confirm.ts';
import { tr } from '../i18n.ts';
import { runTool, type RunTool } from '../system/runTool.ts';
import { MAX_IMAGE_BYTES } from '../ipc/validate.ts';

export interface ScreenCaptureOptions {
  system: Pick<System, 'captureScreen' | 'toJpeg'>;
  mainWindow: () => AppWindow | null;
  confirm: (dialog: ConsentDialog) => Promise<boolean>;
  /** The system's folder for temporary files. */
  temp: string;
  platform?: NodeJS.Platform;
  run?: RunTool;
}

const SELECTION_TIMEOUT_MS = 600_000;
const JPEG_QUALITY = 85;
/** Until the question is off the screen. */
const BOX_GONE_MS = 150;

const texts = {
  ask: { zh: '截取整个屏幕？', en: 'Take a picture of your whole screen?' },
  detail: {
    zh: '屏幕上能看到的内容都会进入截图。',
    en: 'Everything that you can see on it will be in the picture.',
  },
  action: { zh: '截取屏幕', en: 'Take a screenshot' },
} satisfies Record<string, TextPair>;

/**
 * Takes one picture at a time: on macOS of what the user selects, elsewhere of the display, after a
 * question. A page could otherwise watch all that the user does.
 */
export function createScreenCapture(options: ScreenCaptureOptions) {
  const { system, mainWindow, confirm, platform = process.platform } = options;
  let isCapturing = false;

  async function capture(): Promise<ScreenCaptureResult> {
    if (platform === 'darwin') return captureSelection(options);
    const { ask: message, detail, action } = texts;
    const question = { message: tr(message), detail: tr(detail), action: tr(action) };
    if (!(await confirm(question))) return { ok: false, reason: 'cancelled' };
    await sleep(BOX_GONE_MS);
    const png = await system.captureScreen(mainWindow());
    return png ? shrink(png, system) : { ok: false, reason: 'failed' };
  }

  return async (): Promise<ScreenCaptureResult> => {
    if (isCapturing) return { ok: false, reason: 'cancelled' };
    isCapturing = true;
    try {
      return await capture();
    } catch {
      return { ok: false, reason: 'failed' };
    } finally {
      isCapturing = false;
    }
  };
}

async function captureSelection(options: ScreenCaptureOptions): Promise<ScreenCaptureResult> {
  const { system, temp, run = runTool } = options;
  const folder = await mkdtemp(path.join(temp, 'tolvenar-cloud-shot-'));
  try {
    const file = path.join(folder, 'shot.png');
    const limits = { timeoutMs: SELECTION_TIMEOUT_MS, maxOutputBytes: 64 * 1024 };
    const selecting = run('/usr/sbin/screencapture', ['-i', '-x', '-t', 'png', file], limits);
    const hasRun = await selecting.then(() => true, hasStarted);
    const png = await readFile(file).catch(() => null);
    if (png?.length) return await shrink(png, system);
    return { ok: false, reason: hasRun ? 'cancelled' : 'failed' };
  } finally {
    // What is left behind, the system clears away.
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

/** A tool that ended by itself or by the time limit has run; the user gave up in both cases. */
function hasStarted(error: { code?: unknown; killed?: boolean }): boolean {
  return typeof error.code === 'number' || error.killed === true;
}

async function shrink(
  png: Uint8Array,
  system: Pick<System, 'toJpeg'>,
): Promise<ScreenCaptureResult> {
  const jpeg = png.length > MAX_IMAGE_BYTES ? await system.toJpeg(png, JPEG_QUALITY) : null;
  return jpeg && jpeg.length < png.length
    ? { ok: true, data: jpeg, type: 'image/jpeg' }
    : { ok: true, data: png, type: 'image/png' };
}
