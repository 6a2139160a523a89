import type { Base64 } from '../../wire.ts';

// The runtime runs these in a document of its own, which gets their source: each must stand alone.

/** The clipboard's picture as Base64 of a PNG. */
export async function readClipboardImage(makeBase64: () => Base64): Promise<string | null> {
  const items = await navigator.clipboard.read();
  const item = items.find(({ types }) => types.includes('image/png'));
  return item ? makeBase64().encode(await (await item.getType('image/png')).bytes()) : null;
}

/** Takes and gives Base64; null for what is no picture. */
export async function convertToJpeg(
  png: string,
  quality: number,
  makeBase64: () => Base64,
): Promise<string | null> {
  const base64 = makeBase64();
  const file = new Blob([base64.decode(png) as BlobPart], { type: 'image/png' });
  const picture = await createImageBitmap(file).catch(() => null);
  if (!picture) return null;
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d')?.drawImage(picture, 0, 0);
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 });
  return base64.encode(await jpeg.bytes());
}

/** Waits until the user unlocks the screen. */
export async function waitForUnlock(): Promise<void> {
  interface Detector extends EventTarget {
    screenState: 'locked' | 'unlocked';
    start: (options: { threshold: number; signal: AbortSignal }) => Promise<void>;
  }
  const { IdleDetector } = globalThis as unknown as { IdleDetector: new () => Detector };
  const detector = new IdleDetector();
  const stop = new AbortController();
  // The least threshold there is. It concerns idleness, which plays no part here.
  await detector.start({ threshold: 60_000, signal: stop.signal });
  let wasLocked = detector.screenState === 'locked';
  await new Promise<void>((resolve) => {
    detector.addEventListener('change', () => {
      if (wasLocked && detector.screenState === 'unlocked') resolve();
      wasLocked = detector.screenState === 'locked';
    });
  });
  stop.abort();
}
