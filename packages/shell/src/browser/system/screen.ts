import type { Monitor } from 'node-screenshots';

export interface Point {
  x: number;
  y: number;
}

/** In the units that windows are placed in. Null without a display. */
export async function primaryDisplayCentre(): Promise<Point | null> {
  const display = primary(await findDisplays());
  if (!display) return null;
  const scale = display.scaleFactor();
  const middle = (start: number, length: number) => Math.round((start + length / 2) / scale);
  return { x: middle(display.x(), display.width()), y: middle(display.y(), display.height()) };
}

/** PNG of the display with this point, else of the primary one. */
export async function captureDisplay(point: Point | null): Promise<Uint8Array | null> {
  const displays = await findDisplays();
  const holds = (display: Monitor, { x, y }: Point) =>
    x >= display.x() &&
    y >= display.y() &&
    x < display.x() + display.width() &&
    y < display.y() + display.height();
  const display = (point && displays.find((own) => holds(own, point))) ?? primary(displays);
  return display ? (await display.captureImage()).toPng() : null;
}

function primary(displays: readonly Monitor[]): Monitor | undefined {
  return displays.find((display) => display.isPrimary()) ?? displays[0];
}

async function findDisplays(): Promise<Monitor[]> {
  // Loaded when somebody needs it: it brings a library of its own.
  const { Monitor } = await import('node-screenshots');
  try {
    return Monitor.all();
  } catch {
    // No display at all.
    return [];
  }
}
