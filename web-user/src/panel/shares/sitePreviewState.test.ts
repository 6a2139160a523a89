import { expect, it } from 'vitest';
import type { PreviewFrameStatus } from '../preview/model/index.ts';
import {
  NEW_SITE_PREVIEW,
  sitePreviewReducer,
  type SitePreviewEvent,
  type SitePreviewState,
} from './sitePreviewState.ts';

const after = (events: SitePreviewEvent[], start: SitePreviewState = NEW_SITE_PREVIEW) =>
  events.reduce(sitePreviewReducer, start);
const status = (name: PreviewFrameStatus): SitePreviewEvent => ({
  type: 'shell',
  message: { kind: 'status', status: name },
});
const shown: SitePreviewEvent = {
  type: 'shell',
  message: { kind: 'location', cross_origin: true },
};
const gone = (attempt: number): SitePreviewEvent => ({ type: 'gone', attempt });

it.each([
  { why: 'shows the site once it says where it is', events: [shown], view: 'ready', attempt: 0 },
  {
    why: 'waits for a server that errs',
    events: [status('upstream_error')],
    view: 'preparing',
    attempt: 0,
  },
  {
    why: 'tries again at once without a server',
    events: [status('unreachable')],
    view: 'preparing',
    attempt: 1,
  },
  { why: 'counts each attempt once', events: [gone(0), gone(0)], view: 'preparing', attempt: 1 },
  { why: 'gives up after three', events: [gone(0), gone(1), gone(2)], view: 'failed', attempt: 2 },
  {
    why: 'stays blocked',
    events: [status('frame_blocked'), shown, gone(0)],
    view: 'blocked',
    attempt: 0,
  },
  {
    why: 'keeps a site that is shown',
    events: [shown, status('unreachable')],
    view: 'ready',
    attempt: 0,
  },
])('$why', ({ events, view, attempt }) => {
  expect(after(events)).toMatchObject({ view, attempt });
});

it('makes three more attempts when the user asks', () => {
  const failed = after([gone(0), gone(1), gone(2)]);
  const again = after([{ type: 'reconnect' }, gone(3), gone(4)], failed);
  expect(again.view).toBe('preparing');
  expect(after([gone(5)], again).view).toBe('failed');
});
