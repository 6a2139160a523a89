export interface Point {
  x: number;
  y: number;
}

/** PNG of the display with this point, else of the primary one. */
export async function captureDisplay(point: Point | null): Promise<Uint8Array | null> {
  // Loaded when somebody takes a picture, as few do.
  const { Monitor } = await import('node-screenshots');
  const displays = Monitor.all();
  const display =
    (point && Monitor.fromPoint(point.x, point.y)) ??
    displays.find((candidate) => candidate.isPrimary()) ??
    displays[0];
  if (!display) return null;
  return (await display.captureImage()).toPng();
}
