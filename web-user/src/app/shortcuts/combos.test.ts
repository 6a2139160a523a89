/*
 * Checks how combinations are written, parsed and normalized for both systems, and how the system
 * is told from the browser's data. All of it calls plain functions with given values, so no result
 * depends on the machine that runs the tests.
 */
import { describe, expect, it } from 'vitest';
import { detectOs, formatCombo, normalizeKeys, parseCombo } from './combos.ts';

describe('formatCombo', () => {
  it.each([
    ['Mod+Shift+P', '⇧⌘P', 'Ctrl+Shift+P'],
    ['Mod+Alt+Shift+C', '⌥⇧⌘C', 'Ctrl+Alt+Shift+C'],
    ['Mod+Ctrl+W', '⌃⌘W', 'Ctrl+Alt+W'],
    ['Mod+Digit', '⌘1–9', 'Ctrl+1–9'],
    ['Ctrl+`', '⌃`', 'Ctrl+`'],
    ['Alt+Up', '⌥↑', 'Alt+Up'],
  ])('writes %s as %s on a Mac and %s elsewhere', (combo, mac, win) => {
    expect([formatCombo(combo, 'mac'), formatCombo(combo, 'win')]).toEqual([mac, win]);
  });
});

it('asks for Ctrl and Alt where a Mac has Command and Ctrl', () => {
  const rest = { shift: false, code: 'KeyW' };
  expect(parseCombo('Mod+Ctrl+W', 'mac')).toEqual({ ctrl: true, alt: false, meta: true, ...rest });
  expect(parseCombo('Mod+Ctrl+W', 'win')).toEqual({ ctrl: true, alt: true, meta: false, ...rest });
});

it.each([
  ['mod+\\', 'Mod+\\'],
  ['CONTROL+option+arrowUp', 'Ctrl+Alt+Up'],
  ['mod+return', 'Mod+Enter'],
  ['f', 'F'],
  ['shift+F2', 'Shift+F2'],
])('reads the keys %s of a feature as %s', (keys, combo) => {
  // Names are looked up in lower case, so `arrowUp` becomes `Up`. Of the rest, just a single
  // character is put in upper case, and `F2` stays as it is.
  expect(normalizeKeys(keys)).toBe(combo);
});

it('knows Apple’s systems, also where the browser hides the platform', () => {
  expect(detectOs({ platform: 'MacIntel', userAgent: '' })).toBe('mac');
  expect(detectOs({ platform: '', userAgent: 'Mozilla/5.0 (iPhone; CPU)' })).toBe('mac');
  // The user agent counts only if the platform is empty. `win` stands for every system that isn't
  // Apple's.
  expect(detectOs({ platform: 'Linux x86_64', userAgent: 'Mac' })).toBe('win');
});
