/*
 * Plays timed requests for new windows against the policy and compares each answer with the
 * expected one. Times are plain numbers passed in, so no clock is needed.
 */
import { expect, it } from 'vitest';
import { createWindowOpenPolicy } from './windowOpen.ts';

const url = 'https://example.test/';
const app = 'app://bundle/index.html';
const frame = 'https://1-a.previews.test/';

// A refused address uses up nothing: right after `file:` or a frame's `mailto:`, a web link still
// opens at the same moment. At 15 seconds the frame has had its five openings; at 61 seconds the
// first has left the minute. An empty referrer counts as the interface.
it.each([
  {
    who: 'the interface once a second',
    requests: [
      { atMs: 0, referrer: app, opens: true },
      { atMs: 500, referrer: app, opens: false },
      { atMs: 500, referrer: app, url: 'mailto:a@example.test', opens: false },
      { atMs: 1000, referrer: '', url: 'mailto:a@example.test', opens: true },
      { atMs: 1999, referrer: '', opens: false },
      { atMs: 5000, referrer: app, url: 'file:///etc/passwd', opens: false },
      { atMs: 5000, referrer: app, opens: true },
    ],
  },
  {
    who: 'embedded frames every three seconds, five times a minute',
    requests: [
      { atMs: 0, referrer: frame, opens: true },
      { atMs: 2000, referrer: frame, opens: false },
      { atMs: 3000, referrer: frame, opens: true },
      { atMs: 6000, referrer: frame, opens: true },
      { atMs: 9000, referrer: frame, opens: true },
      { atMs: 12_000, referrer: 'app://bundle/api/v1/x', opens: true },
      { atMs: 15_000, referrer: frame, opens: false },
      { atMs: 15_000, referrer: app, opens: true },
      { atMs: 61_000, referrer: frame, url: 'mailto:a@example.test', opens: false },
      { atMs: 61_000, referrer: frame, opens: true },
    ],
  },
])('lets $who open the system browser', ({ requests }) => {
  // The policy remembers earlier openings, so each row needs a fresh one and its requests must run
  // in order.
  const mayOpen = createWindowOpenPolicy();
  const opened = requests.map(({ atMs, ...request }) => mayOpen({ url, ...request }, atMs));
  expect(opened).toEqual(requests.map(({ opens }) => opens));
});
