/*
 * Checks the pure parts of the account menu: which computer a visitor has, which installer links
 * are offered, and where the language picker goes. Each function takes its surroundings as
 * arguments, so plain objects stand in for the browser, the build and the window.
 */
import { describe, expect, it } from 'vitest';
import {
  desktopInstallerLinks,
  detectDesktopOs,
  type BrowserFacts,
  type DesktopVisitor,
} from './desktopDownload.ts';
import { placeLanguagePicker } from './placeLanguagePicker.ts';

/**
 * Imitates a browser on a Mac with client hints; the architecture arrives through a promise, as it
 * does from the real API.
 */
const hints = (architecture?: string) => ({
  platform: 'macOS',
  getHighEntropyValues: async () => ({ architecture }),
});
const MAC_AGENT = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)';

describe('detectDesktopOs', () => {
  // Each row names its case, the facts that differ from a blank browser, and the visitor expected
  // from them.
  it.each<[string, Partial<BrowserFacts>, DesktopVisitor]>([
    ['a browser that tells all', { userAgentData: hints('arm') }, { kind: 'mac', arch: 'arm64' }],
    ['an older Mac', { userAgentData: hints('x86') }, { kind: 'mac', arch: 'x64' }],
    ['a Mac without hints', { platform: 'MacIntel' }, { kind: 'mac', arch: null }],
    [
      'a browser that refuses',
      {
        userAgentData: {
          platform: 'macOS',
          getHighEntropyValues: () => Promise.reject(new Error('no')),
        },
      },
      { kind: 'mac', arch: null },
    ],
    [
      'a tablet that says it is a Mac',
      { platform: 'MacIntel', userAgent: MAC_AGENT, maxTouchPoints: 5 },
      { kind: 'other' },
    ],
    ['Windows by its agent', { userAgent: 'Mozilla/5.0 (Windows NT 10.0)' }, { kind: 'windows' }],
    ['Linux', { platform: 'Linux x86_64' }, { kind: 'other' }],
  ])('knows %s', async (_who, facts, visitor) => {
    // Blank defaults keep the machine that runs the test from influencing the result; a row
    // overrides just what it is about.
    const browser = { platform: '', userAgent: '', maxTouchPoints: 0, ...facts };
    expect(await detectDesktopOs(browser)).toEqual(visitor);
  });
});

it('links to installers of released versions alone, and only safely', () => {
  // Ends in a slash on purpose: the links below must still have a single slash before "latest".
  const updateBase = 'https://updates.example/desktop/';
  expect(desktopInstallerLinks({ version: '0.1.12', updateBase })).toEqual({
    arm64: 'https://updates.example/desktop/latest/Tolvenar-Cloud-latest-arm64.dmg',
    x64: 'https://updates.example/desktop/latest/Tolvenar-Cloud-latest-x64.dmg',
  });
  // A suffix after the three numbers marks a version that has no installers yet.
  expect(desktopInstallerLinks({ version: '0.1.12-beta', updateBase })).toBeNull();
  expect(
    desktopInstallerLinks({ version: '0.1.12', updateBase: 'http://updates.example' }),
  ).toBeNull();
});

it.each([
  { why: 'below its anchor', anchor: { left: 40, right: 90, bottom: 100 }, left: 40, top: 106 },
  {
    why: 'on the right edge of its anchor',
    anchor: { left: 40, right: 390, bottom: 100 },
    right: true,
    left: 190,
    top: 106,
  },
  { why: 'inside the window', anchor: { left: 600, right: 640, bottom: 560 }, left: 430, top: 440 },
])('places the languages $why', ({ anchor, right, left, top }) => {
  // With these sizes and a margin of 10, left may reach 640 - 200 - 10 = 430 and top 600 - 150 -
  // 10 = 440. The last row asks for 600 and 566 and gets those limits. The right-aligned row gets
  // 390 - 200 = 190.
  const size = { width: 200, height: 150 };
  const viewport = { width: 640, height: 600 };
  expect(placeLanguagePicker({ anchor, size, viewport, right })).toEqual({ left, top });
});
