import { expect, it } from 'vitest';
import {
  dragPreviewPanelWidth,
  previewDockLayout,
  shouldAutoOpenPreview,
  validPreviewPanelWidth,
} from './previewDocking.ts';

it.each([
  { wanted: 560, page: 759, layout: { canDock: false, panel: 0, chat: 759, max: 0 } },
  { wanted: 560, page: 760, layout: { canDock: true, panel: 300, chat: 460, max: 300 } },
  { wanted: 2000, page: 1200, layout: { canDock: true, panel: 740, chat: 460, max: 740 } },
  { wanted: Number.NaN, page: 1600, layout: { canDock: true, panel: 560, chat: 1040, max: 1140 } },
])('a panel of $wanted on a page of $page', ({ wanted, page, layout }) => {
  expect(previewDockLayout(wanted, page)).toEqual(layout);
});

it('turns the edge back together with the pointer, however far that went past a limit', () => {
  const atLimit = dragPreviewPanelWidth({ width: 560, x: 600 }, 100, 1200);
  expect(atLimit.width).toBe(740);
  expect(dragPreviewPanelWidth(atLimit.anchor, 110, 1200).width).toBe(730);
});

it('reads stored widths that are none as the usual one', () => {
  expect([299, '600', Infinity, 300].map(validPreviewPanelWidth)).toEqual([560, 560, 560, 300]);
});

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
