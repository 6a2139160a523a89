/*
 * Checks the pure functions of modelSelection.ts by passing one selection on to the next, as the
 * sheet does. Covered are when recommendations may replace the choice, how typed ids are matched
 * or refused, and how the rows are merged and searched.
 */
import { describe, expect, it } from 'vitest';
import {
  addTypedModel,
  KEY_MODELS_MAX,
  modelRows,
  NO_SELECTION,
  recommendModels,
  searchModels,
  toggleModel,
} from './modelSelection.ts';

/**
 * Exactly at the limit, with distinct names, so one more model is refused.
 */
const full = Array.from({ length: KEY_MODELS_MAX }, (_, index) => `m${index}`);
const typing = (query: string, chosen: readonly string[] = ['a']) =>
  searchModels({ ...NO_SELECTION, chosen }, query);

it('takes over recommendations until the user has chosen', () => {
  const recommended = recommendModels(NO_SELECTION, ['a', 'b']);
  // `a` is already chosen through the recommendation, so toggling takes it out and leaves `b`.
  // That marks the selection as touched, and the later `c` is ignored.
  const touched = toggleModel(recommended, 'a');
  expect(recommendModels(touched, ['c']).chosen).toEqual(['b']);
  expect(recommendModels(recommended, ['c']).chosen).toEqual(['c']);
});

describe('addTypedModel', () => {
  it.each([
    { query: ' New ', adds: { chosen: ['a', 'New'], typed: ['New'], query: '' } },
    { query: 'gpt-6', adds: { chosen: ['a', 'GPT-6'], typed: [], query: '' } },
    { query: 'A', adds: { chosen: ['a'], typed: [], query: '' } },
    { query: '  ', adds: { chosen: ['a'], isTouched: false } },
    { query: 'x'.repeat(129), adds: { chosen: ['a'], refusal: 'tooLong' } },
  ])('of “$query” leaves $adds', ({ query, adds }) => {
    // toMatchObject compares just the fields named in `adds`. `GPT-6` is the listed id, so typing
    // `gpt-6` takes over its spelling and leaves `typed` empty.
    expect(addTypedModel(typing(query), ['GPT-6'])).toMatchObject(adds);
  });

  it('holds the limit, as ticking does, until one is taken out', () => {
    const selection = typing('new', full);
    for (const refused of [addTypedModel(selection, []), toggleModel(selection, 'new')]) {
      expect([refused.chosen, refused.refusal]).toEqual([full, 'tooMany']);
      // Taking out `m0` frees one place and clears the refusal, but keeps the search, so `new` can
      // be added without typing it again.
      const room = toggleModel(refused, 'm0');
      expect([addTypedModel(room, []).chosen.at(-1), room.refusal]).toEqual(['new', undefined]);
    }
  });
});

it('lists each model once, the recommended first, and offers to add what is in none', () => {
  // `c` is both listed and recommended, and `a` both listed and chosen; each keeps its first place
  // in the merged order.
  const lists = { listed: ['a', 'b', 'c'], recommended: ['c'], initial: ['old'] };
  const selection = { ...typing(''), typed: ['own'] };
  expect(modelRows({ selection, ...lists })).toEqual({
    rows: ['c', 'own', 'old', 'a', 'b'],
    addable: '',
  });
  const search = (query: string) =>
    modelRows({ selection: searchModels(selection, query), ...lists });
  // `O` is trimmed and found in `own` and `old` but equals neither, so it can be added as typed.
  // `OWN` equals `own` apart from case, so nothing is offered.
  expect([search(' O '), search('OWN')]).toEqual([
    { rows: ['own', 'old'], addable: 'O' },
    { rows: ['own'], addable: '' },
  ]);
});
