/*
 * Tests captureScreenFromDisplay with a fake navigator whose getDisplayMedia gives a canvas stream
 * or a rejection. The canvas takes the place of a screen, so the size of the picture is known
 * beforehand. One test reads back the picture and the state of the tracks; the other covers
 * refusal, failure, overlapping calls and a navigator without media devices.
 */
import { expect, it, vi } from 'vitest';
import { captureScreenFromDisplay } from './screenCapture.ts';

/** A screen of the given size. Noise makes its PNG larger than a JPEG. */
function shareCanvas(size: number, isNoise = false): MediaStream {
  const canvas = document.createElement('canvas');
  canvas.width = size;
  canvas.height = size;
  const context = canvas.getContext('2d');
  const image = context?.createImageData(size, size);
  // Four bytes make a pixel and the fourth is its alpha: indices 3, 7 and 11 get 255, so the
  // picture is opaque.
  for (let index = 0; image && index < image.data.length; index += 1) {
    image.data[index] = index % 4 === 3 ? 255 : isNoise ? Math.random() * 256 : 128;
  }
  // Taken before the pixels are put, so that drawing them gives the stream a frame.
  const stream = canvas.captureStream();
  if (image) context?.putImageData(image, 0, 0);
  return stream;
}

function startCapture(getDisplayMedia: () => Promise<MediaStream>) {
  const fakeNavigator = { mediaDevices: { getDisplayMedia } } as unknown as Navigator;
  const capture = captureScreenFromDisplay(fakeNavigator, document);
  if (!capture) throw new Error('The page should be able to capture.');
  return capture;
}

it.each([
  { size: 20, isNoise: false, type: 'image/png' },
  { size: 1600, isNoise: true, type: 'image/jpeg' },
])('takes a picture of $size pixels as $type, and stops sharing', async (sample) => {
  const stream = shareCanvas(sample.size, sample.isNoise);
  const capture = startCapture(async () => stream);
  const result = await capture();
  if (!result.ok) throw new Error(result.reason);

  expect(result.type).toBe(sample.type);
  const picture = await createImageBitmap(new Blob([result.data as Uint8Array<ArrayBuffer>]));
  expect([picture.width, picture.height]).toEqual([sample.size, sample.size]);
  expect(stream.getTracks().map((track) => track.readyState)).toEqual(['ended']);
});

it('tells a user who declines from a screen that fails, and takes one picture at a time', async () => {
  const getDisplayMedia = vi
    .fn<() => Promise<MediaStream>>()
    .mockRejectedValueOnce(new DOMException('no', 'NotAllowedError'))
    .mockRejectedValueOnce(new DOMException('broken', 'NotReadableError'));
  const capture = startCapture(getDisplayMedia);

  // The second call begins while the first is pending and shares its outcome. That leaves the
  // second rejection in the mock for the later call, which must say "failed".
  expect(await Promise.all([capture(), capture()])).toEqual([
    { ok: false, reason: 'cancelled' },
    { ok: false, reason: 'cancelled' },
  ]);
  expect(getDisplayMedia).toHaveBeenCalledOnce();
  expect(await capture()).toEqual({ ok: false, reason: 'failed' });
  expect(captureScreenFromDisplay({} as Navigator, document)).toBeUndefined();
});
