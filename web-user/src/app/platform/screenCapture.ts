/*
 * Turns one frame of a shared screen into image bytes. The returned function asks for a stream,
 * plays it in a video element that is never attached to the page, draws a frame onto a canvas and
 * encodes that. Whatever goes wrong on the way comes back as a reason rather than an exception,
 * and the stream is stopped in each case.
 */
import { createBrowserScheduler } from '@qd/browser/scheduler.ts';
import type { ScreenCaptureResult } from '@qd/core/ipc/records.ts';
import { withTimeout } from '@qd/core/timeout.ts';

/** A larger picture is sent as JPEG. */
const PNG_MAX_BYTES = 5 * 1024 * 1024;
/**
 * Passed along for PNG too, where the browser ignores it.
 */
const JPEG_QUALITY = 0.85;
/** How long the first frame may take. */
const FRAME_TIMEOUT_MS = 5_000;
/** How long to wait for one more. */
const FRAME_WAIT_MS = 100;

/** Takes a picture of what the user shares. Undefined where the page can't share the screen. */
export function captureScreenFromDisplay(
  navigator: Navigator,
  document: Document,
): (() => Promise<ScreenCaptureResult>) | undefined {
  // The cast admits what the type denies: `mediaDevices` is missing on pages without a secure
  // connection.
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  if (typeof devices?.getDisplayMedia !== 'function') return undefined;
  let busy = false;

  return async () => {
    if (busy) return { ok: false, reason: 'cancelled' };
    busy = true;
    let stream: MediaStream | undefined;
    try {
      stream = await devices.getDisplayMedia({ video: true, audio: false });
      const image = await encode(await drawFrame(stream, document));
      // Covers both null from a failed encoding and a blob of 0 bytes.
      if (!image?.size) return { ok: false, reason: 'failed' };
      const data = new Uint8Array(await image.arrayBuffer());
      return { ok: true, data, type: image.type as 'image/png' | 'image/jpeg' };
    } catch (error) {
      // Only a refusal before there is a stream comes from the user. `play()` can also reject with
      // an AbortError, and that counts as 'failed'.
      const isDeclined = stream === undefined && isRefusal(error);
      return { ok: false, reason: isDeclined ? 'cancelled' : 'failed' };
    } finally {
      for (const track of stream?.getTracks() ?? []) track.stop();
      busy = false;
    }
  };
}

function isRefusal(error: unknown): boolean {
  return error instanceof DOMException && ['NotAllowedError', 'AbortError'].includes(error.name);
}

async function drawFrame(stream: MediaStream, document: Document): Promise<HTMLCanvasElement> {
  const video = document.createElement('video');
  // Browsers may refuse to play a video with sound that no click has started, and phones may open
  // it full screen.
  video.muted = true;
  video.playsInline = true;
  video.srcObject = stream;
  // The limit spans starting the video, its first data and the extra wait together.
  await withTimeout(
    createBrowserScheduler(),
    nextFrame(video),
    FRAME_TIMEOUT_MS,
    () => new Error('The screen sent no picture.'),
  );

  const canvas = document.createElement('canvas');
  canvas.width = video.videoWidth;
  canvas.height = video.videoHeight;
  const context = canvas.getContext('2d');
  // A video without a size would give an empty canvas; the error ends up as 'failed'.
  if (!context || canvas.width === 0 || canvas.height === 0) throw new Error('No picture.');
  context.drawImage(video, 0, 0);
  return canvas;
}

async function nextFrame(video: HTMLVideoElement): Promise<void> {
  await video.play();
  // Checked first, because the event may have fired before `play()` resolved, and would then never
  // come.
  if (video.readyState < video.HAVE_CURRENT_DATA) {
    await new Promise((resolve) => {
      video.addEventListener('loadeddata', resolve, { once: true });
    });
  }
  // The first frame may still show the browser's own dialog. A still screen sends no other.
  await new Promise<void>((resolve) => {
    // Whichever comes first ends the wait, the next frame or 100 ms; the later `resolve` has no
    // effect.
    setTimeout(resolve, FRAME_WAIT_MS);
    if ('requestVideoFrameCallback' in video) video.requestVideoFrameCallback(() => resolve());
  });
}

async function encode(canvas: HTMLCanvasElement): Promise<Blob | null> {
  const png = await toBlob(canvas, 'image/png');
  // Null is passed on without trying JPEG. A PNG of up to 5 MiB is kept, so the second encoding
  // runs only for larger ones.
  if (!png || png.size <= PNG_MAX_BYTES) return png;
  const jpeg = await toBlob(canvas, 'image/jpeg');
  return jpeg && jpeg.size < png.size ? jpeg : png;
}

function toBlob(canvas: HTMLCanvasElement, type: string): Promise<Blob | null> {
  return new Promise((resolve) => {
    canvas.toBlob(resolve, type, JPEG_QUALITY);
  });
}
