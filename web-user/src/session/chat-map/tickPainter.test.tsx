import { expect, it } from 'vitest';
import { createTickPainter } from './tickPainter.ts';

it.each([20, 400])('draws %d turns as ticks with room between them, and leads to each', (count) => {
  const [base, inView] = [1, 2].map(() => {
    const canvas = document.createElement('canvas');
    canvas.style.cssText = 'display: block; width: 42px; height: 280px; color: black';
    document.body.append(canvas);
    return canvas;
  }) as [HTMLCanvasElement, HTMLCanvasElement];
  const painter = createTickPainter();
  const detach = painter.attach(base, inView);
  painter.setTicks(Array.from({ length: count }, () => ({ isMarked: false, isWaiting: false })));
  painter.setRange([3, 3]);

  const { data } = base.getContext('2d')!.getImageData(10, 0, 1, base.height);
  const painted = data.filter((_, at) => at % 4 === 3 && data[at] !== 0).length;
  expect(painted / base.height).toBeLessThan(0.5);
  expect(painted).toBeGreaterThan(10);
  const [top = 0, , bottom = 0] = inView.style.clipPath.match(/[\d.]+/g)!.map(Number);
  expect(280 - top - bottom, 'the turn in view has a whole tick').toBeGreaterThanOrEqual(7);
  const turns = [0, 7, count - 1];
  expect(turns.map((turn) => painter.indexAt(painter.centerOf(turn)))).toEqual(turns);
  detach();
  for (const canvas of [base, inView]) canvas.remove();
});
