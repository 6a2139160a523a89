import { expect, it } from 'vitest';
import { shouldAutoOpenPreview } from './previewAutoOpen.ts';

const free = { viewing: true, split: false, otherPanel: false, closedByUser: false };
const roomy = { ...free, alreadyAuto: false, pageWidth: 1020, panelWidth: 560 };

it.each([
  { change: {}, opens: true },
  { change: { pageWidth: 1019 }, opens: false },
  { change: { viewing: false }, opens: false },
  { change: { split: true }, opens: false },
  { change: { otherPanel: true }, opens: false },
  { change: { closedByUser: true }, opens: false },
  { change: { alreadyAuto: true }, opens: false },
])('opens by itself with $change: $opens', ({ change, opens }) => {
  expect(shouldAutoOpenPreview({ ...roomy, ...change })).toBe(opens);
});
