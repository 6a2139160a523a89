/*
 * Takes a picture of the screen and hands it back as bytes with their image type. On macOS a
 * system tool writes the user's selection to a temporary file that is read back; elsewhere the
 * shell gives the picture directly. Both ways end in the same step, which turns a picture over the
 * size limit into a JPEG. Failures come back as a reason instead of an exception.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import type { ScreenCaptureResult } from '@qd/core/ipc/records.ts';
import type { System } from '@qd/shell/system.ts';
import type { AppWindow } from '@qd/shell/window.ts';
import { runTool, type RunTool } from './run-tool.ts';
import { MAX_IMAGE_BYTES } from './validate.ts';

export interface ScreenCaptureOptions {
  system: Pick<System, 'captureScreen' | 'toJpeg'>;
  mainWindow: () => AppWindow | null;
  /** The system's folder for temporary files. */
  temp: string;
  platform?: NodeJS.Platform;
  run?: RunTool;
}

const SELECTION_TIMEOUT_MS = 600_000;
const JPEG_QUALITY = 85;

/** Takes one picture at a time: on macOS of what the user selects, elsewhere of the display. */
export function createScreenCapture(options: ScreenCaptureOptions) {
  const { system, mainWindow, platform = process.platform } = options;
  let isCapturing = false;

  async function capture(): Promise<ScreenCaptureResult> {
    if (platform === 'darwin') return captureSelection(options);
    const png = await system.captureScreen(mainWindow());
    return png ? shrink(png, system) : { ok: false, reason: 'failed' };
  }

  return async (): Promise<ScreenCaptureResult> => {
    // A second call during a capture is turned away at once as cancelled, not queued.
    if (isCapturing) return { ok: false, reason: 'cancelled' };
    isCapturing = true;
    try {
      // The await keeps a rejection inside this try and holds the flag until the capture has
      // ended.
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
  // A folder of its own for each capture lets the clean-up remove everything in it.
  const folder = await mkdtemp(path.join(temp, 'tolvenar-cloud-shot-'));
  try {
    const file = path.join(folder, 'shot.png');
    const limits = { timeoutMs: SELECTION_TIMEOUT_MS, maxOutputBytes: 64 * 1024 };
    const selecting = run('/usr/sbin/screencapture', ['-i', '-x', '-t', 'png', file], limits);
    const hasRun = await selecting.then(() => true, hasStarted);
    // The file decides, not the tool's result: a missing or an empty one counts as no picture.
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
  // An exit code is a number. A program that can't be started has a string such as ENOENT for its
  // code in Node, which gives false here and so 'failed'.
  return typeof error.code === 'number' || error.killed === true;
}

/**
 * The JPEG is taken if it came out smaller; otherwise the PNG goes back as it was.
 */
async function shrink(
  png: Uint8Array,
  system: Pick<System, 'toJpeg'>,
): Promise<ScreenCaptureResult> {
  const jpeg = png.length > MAX_IMAGE_BYTES ? await system.toJpeg(png, JPEG_QUALITY) : null;
  return jpeg && jpeg.length < png.length
    ? { ok: true, data: jpeg, type: 'image/jpeg' }
    : { ok: true, data: png, type: 'image/png' };
}
