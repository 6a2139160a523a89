/** What the page asks of the worker. */
export interface ThumbRequest {
  id: number;
  blob: Blob;
  /** The longest side of the result, in pixels. */
  max: number;
  /** Of the result; WebP when absent. */
  type?: string;
}

export type ThumbReply = { id: number } & ({ blob: Blob } | { error: string });

const QUALITY = 0.85;

/** Draws a picture anew, smaller if it is larger than asked for. */
export async function drawThumbnail({
  blob,
  max,
  type = 'image/webp',
}: Omit<ThumbRequest, 'id'>): Promise<Blob> {
  let bitmap = await createImageBitmap(blob);
  const scale = Math.min(1, max / Math.max(bitmap.width, bitmap.height));
  const width = Math.max(1, Math.round(bitmap.width * scale));
  const height = Math.max(1, Math.round(bitmap.height * scale));
  if (scale < 1) {
    const size = { resizeWidth: width, resizeHeight: height, resizeQuality: 'medium' } as const;
    const full = bitmap;
    bitmap = await createImageBitmap(full, size);
    full.close();
  }

  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no 2d context');
  if (type === 'image/jpeg') {
    // It has no transparency, and what was clear would come out black.
    context.fillStyle = '#fff';
    context.fillRect(0, 0, width, height);
  }
  context.drawImage(bitmap, 0, 0, width, height);
  bitmap.close();
  return canvas.convertToBlob({ type, quality: QUALITY });
}
