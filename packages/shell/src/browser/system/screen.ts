import type { Monitor } from 'node-screenshots';
import type { Bounds } from '../../window.ts';

export interface Point {
  x: number;
  y: number;
}

/** In the units that windows are placed in. Null without a display. */
export async function primaryDisplayCentre(): Promise<Point | null> {
  const [primary] = await findDisplays();
  if (!primary) return null;
  const { x, y, width, height } = areaOf(primary, primary);
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) };
}

/** PNG of the display with this point, else of the primary one. */
export async function captureDisplay(point: Point | null): Promise<Uint8Array | null> {
  const displays = await findDisplays();
  const [primary] = displays;
  if (!primary) return null;
  const holds = (display: Monitor, own: Point) => {
    const { x, y, width, height } = areaOf(display, primary);
    return own.x >= x && own.x < x + width && own.y >= y && own.y < y + height;
  };
  const display = (point && displays.find((one) => holds(one, point))) ?? primary;
  return (await display.captureImage()).toPng();
}

/** Where a display lies, in the units that windows are placed in. */
export function areaOf(display: Monitor, primary: Monitor, platform = process.platform): Bounds {
  const [x, y, width, height] = [display.x(), display.y(), display.width(), display.height()];
  // Windows alone tells its real pixels.
  if (platform !== 'win32') return { x, y, width, height };
  const scale = display.scaleFactor();
  // Scaled, the displays still touch each other: what lies before one is as wide as that is scaled.
  const start = (pixels: number) => pixels / (pixels < 0 ? scale : primary.scaleFactor());
  return { x: start(x), y: start(y), width: width / scale, height: height / scale };
}

/** The primary one comes first. */
async function findDisplays(): Promise<Monitor[]> {
  try {
    // Loaded when somebody needs it: it brings a library of its own, which not every system can load.
    const { Monitor } = await import('node-screenshots');
    return Monitor.all().toSorted((a, b) => Number(b.isPrimary()) - Number(a.isPrimary()));
  } catch {
    // No display at all.
    return [];
  }
}
