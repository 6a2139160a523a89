/*
 * Captures from a canvas stream in place of a real screen, with only `getDisplayMedia` faked, so
 * that video, canvas and encoding are the browser's. One test fakes the encoder as well, to get
 * pictures of exact sizes.
 */
import { expect, it, vi } from 'vitest';
import { captureScreenFromDisplay } from './screenCapture.ts';

const MIB = 1024 * 1024;

/** A still screen: it sends one picture and no more. */
function shareCanvas(width: number, height: number): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const stream = canvas.captureStream();
  // Drawn after the capture has begun, so that the stream has a change to send.
  canvas.getContext('2d')?.fillRect(0, 0, width, height);
  return stream;
}

function startCapture(getDisplayMedia: () => Promise<MediaStream>) {
  const fakeNavigator = { mediaDevices: { getDisplayMedia } } as unknown as Navigator;
  const capture = captureScreenFromDisplay(fakeNavigator, document);
  if (!capture) throw new Error('The page should be able to capture.');
  return capture;
}

it('takes a picture of what is shared, and stops sharing', async () => {
  const stream = shareCanvas(40, 20);
  const result = await startCapture(async () => stream)();
  if (!result.ok) throw new Error(result.reason);

  const picture = await createImageBitmap(new Blob([result.data as Uint8Array<ArrayBuffer>]));
  expect([result.type, picture.width, picture.height]).toEqual(['image/png', 40, 20]);
  // The track must have ended, or the browser would go on sharing after the picture.
  expect(stream.getTracks().map((track) => track.readyState)).toEqual(['ended']);
});

// Exactly 5 MiB is still within the limit. Above it the JPEG is sent if it is smaller, as 1 is
// against 6; at 7 against 6 the PNG stays.
it.each([
  { png: 5 * MIB, jpeg: MIB, type: 'image/png' },
  { png: 6 * MIB, jpeg: MIB, type: 'image/jpeg' },
  { png: 6 * MIB, jpeg: 7 * MIB, type: 'image/png' },
])('sends a PNG of $png bytes or a JPEG of $jpeg as $type', async ({ png, jpeg, type }) => {
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation((callback, format) => {
    const size = format === 'image/png' ? png : jpeg;
    callback(new Blob([new Uint8Array(size)], { type: format }));
  });
  const capture = startCapture(async () => shareCanvas(40, 20));

  expect(await capture()).toMatchObject({ ok: true, type });
});

it('tells a user who declines from a screen that fails, and takes one picture at a time', async () => {
  const getDisplayMedia = vi
    .fn<() => Promise<MediaStream>>()
    .mockRejectedValueOnce(new DOMException('no', 'NotAllowedError'))
    .mockRejectedValueOnce(new DOMException('broken', 'NotReadableError'));
  const capture = startCapture(getDisplayMedia);

  // The second call finds the first still running and is turned away as 'cancelled' without a
  // second question to the user. The first is 'cancelled' because of the NotAllowedError.
  expect(await Promise.all([capture(), capture()])).toEqual([
    { ok: false, reason: 'cancelled' },
    { ok: false, reason: 'cancelled' },
  ]);
  expect(getDisplayMedia).toHaveBeenCalledOnce();
  // Shows also that a failed capture frees the function for the next one.
  expect(await capture()).toEqual({ ok: false, reason: 'failed' });
  expect(captureScreenFromDisplay({} as Navigator, document)).toBeUndefined();
});
