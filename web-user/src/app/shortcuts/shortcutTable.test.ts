import { expect, it } from 'vitest';
import { comboSignature, parseCombo } from './combos.ts';
import { SHORTCUTS } from './shortcutTable.ts';

it.each(['mac', 'win'] as const)('gives no keys to two shortcuts: %s', (os) => {
  const owners = new Map<string, string[]>();
  for (const { id, keys: own = [], web = [], context = 'anywhere' } of SHORTCUTS) {
    const keys = [...own, ...web].map((combo) => comboSignature(parseCombo(combo, os)));
    // A row may name the same keys twice, for another system.
    for (const place of new Set(keys.map((key) => `${key} ${context}`))) {
      owners.set(place, [...(owners.get(place) ?? []), id]);
    }
  }
  expect([...owners].filter(([, ids]) => ids.length > 1)).toEqual([]);
});
