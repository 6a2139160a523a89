import { afterEach, expect, it, vi } from 'vitest';
import { createThumbnailer, type ThumbWorker } from './createThumbnailer.ts';
import type { ThumbRequest } from './drawThumbnail.ts';

afterEach(() => void vi.useRealTimers());

async function picture(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  // Nothing is drawn, so the pixels stay transparent, which the JPEG test relies on.
  canvas.getContext('2d');
  return canvas.convertToBlob();
}
const bitmapAt = async (url: string) => createImageBitmap(await (await fetch(url)).blob());

// 4000 × 1000 is scaled by 320 / 4000 = 0.08 to 320 × 80. 100 × 50 keeps its size, as the scale
// stops at 1. 1 × 5000 would get a width of 0.064, rounded to 0, so it is held at 1.
it.each([
  { from: [4000, 1000], to: [320, 80] },
  { from: [100, 50], to: [100, 50] },
  { from: [1, 5000], to: [1, 320] },
])('draws a picture of $from as $to', async ({ from: [width = 0, height = 0], to }) => {
  const { thumb, dispose } = createThumbnailer();
  const thumbnail = await bitmapAt(await thumb(await picture(width, height)));
  expect([thumbnail.width, thumbnail.height]).toEqual(to);
  dispose();
});

it('converts to JPEG on white, and says so when it can’t', async () => {
  const { convert, dispose } = createThumbnailer();
  const clear = await picture(10, 10);
  // Both are under way together, so one that fails must not spoil the other. The failure arrives
  // as undefined, not as a rejection, or `Promise.all` would throw here.
  const [nothing, jpeg] = await Promise.all([convert(new Blob(['no picture'])), convert(clear)]);
  expect([jpeg?.type, nothing]).toEqual(['image/jpeg', undefined]);
  const context = new OffscreenCanvas(10, 10).getContext('2d')!;
  context.drawImage(await createImageBitmap(jpeg!), 0, 0);
  // Without the white ground under the drawing, this clear pixel would be black.
  expect([...context.getImageData(5, 5, 1, 1).data]).toEqual([255, 255, 255, 255]);
  dispose();
});

it('shows the picture itself when the worker is missing, silent or broken', async () => {
  const blob = new Blob(['itself']);
  const shown = async (url: Promise<string>) => (await fetch(await url)).text();
  const missing = createThumbnailer({ worker: () => undefined });
  expect(await shown(missing.thumb(blob))).toBe('itself');
  expect(await missing.convert(blob)).toBeUndefined();

  // Just these two are faked, so that `fetch` and the promises still run in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const worker = Object.assign(new EventTarget(), { postMessage: vi.fn(), terminate: vi.fn() });
  const silent = createThumbnailer({ worker: () => worker as unknown as ThumbWorker });
  const late = silent.thumb(blob);
  const conversion = silent.convert(blob);
  vi.advanceTimersByTime(8000);
  expect(await shown(late)).toBe('itself');

  // The first message was the thumbnail's, and this second one is the conversion's.
  const [, [request]] = worker.postMessage.mock.calls as [[ThumbRequest], [ThumbRequest]];
  expect(request).toEqual({ id: 2, blob, max: 4096, type: 'image/jpeg' });
  worker.dispatchEvent(new Event('error'));
  expect(await conversion).toBeUndefined();
  expect(await shown(silent.thumb(blob))).toBe('itself');
  // Still two: after its error the worker isn't asked again, and the third picture is shown as it
  // is.
  expect(worker.postMessage).toHaveBeenCalledTimes(2);
});
