import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { expect, it } from 'vitest';
import { typedOf } from '#app/typed/index.ts';
import { initI18n } from '#kit/text/language.ts';
import {
  annotationMarksFor,
  attachmentAnnotations,
  buildAnnotationsAttachment,
  scrubPreviewUrl,
} from './annotations.ts';
import { annotationsOf } from './annotationStore.ts';

const PAGE = 'http://localhost:3000/';
const note = { url: PAGE, selector: '#title', text: 'Two lines' };

function createStore(typed = typedOf(createFakeStorage())) {
  const store = annotationsOf(typed);
  return { store, typed, draft: () => store.get('s1').draft };
}

it('finds the notes of a page whatever its fragment, and keeps no token that stands in one', () => {
  const { store, draft } = createStore();
  store.add('s1', { ...note, url: `${PAGE}other` });
  store.add('s1', { ...note, url: `${PAGE}?access_token=1#/settings?token=2` });
  expect(draft()[1]?.url).toBe(PAGE);
  expect(annotationMarksFor(draft(), `${PAGE}#/settings`)).toEqual([{ n: 2, selector: '#title' }]);
});

it.each([
  { url: 'http://me:secret@localhost/?page=2&apikey=1&SIG=2', clean: 'http://localhost/?page=2' },
  { url: 'http://localhost/?zipcode=1', clean: 'http://localhost/' },
  { url: 'not an address', clean: 'not an address' },
])('drops from $url what may sign somebody in', ({ url, clean }) => {
  expect(scrubPreviewUrl(url)).toBe(clean);
});

it('refuses notes without a text and more than fifty', () => {
  const { store, draft } = createStore();
  expect(store.add('s1', { ...note, text: ' ' })).toBe('empty');
  const results = Array.from({ length: 51 }, () => store.add('s1', note));
  expect(results.filter((result) => result !== null)).toEqual(['too_many']);
  expect(new Set(draft().map(({ id }) => id)).size).toBe(50);
});

it('sends all notes as one attachment, without what only this page needs', () => {
  initI18n({ initial: 'en' });
  const { store, draft } = createStore();
  expect(buildAnnotationsAttachment(draft(), 'r1')).toBeNull();
  const pos = { x: -5, y: 150, w: 33.333, h: Number.NaN };
  store.add('s1', { ...note, tabId: 1, label: 'h1', snippet: 'My\n  shop', pos });
  const attachment = buildAnnotationsAttachment(draft(), 'r1');
  const annotations = [
    { ...note, label: 'h1', snippet: 'My shop', pos: { x: 0, y: 100, w: 33.3, h: 0 } },
  ];
  expect(attachment).toEqual({ kind: 'annotations', ref: 'r1', name: '1 annotation', annotations });
  expect(attachmentAnnotations(attachment!)).toEqual(annotations);
  expect(attachmentAnnotations({ kind: 'file', annotations })).toEqual([]);
});

it('keeps unsent notes among all that was typed, and nothing after they are sent', () => {
  const { store, typed, draft } = createStore();
  store.add('s1', note);
  store.add('s1', note);
  const [first, second] = draft();
  store.update('s1', first!.id, ' ');
  store.update('s1', second!.id, 'Three lines');
  expect(typed.get('notes:s1')).toEqual([{ ...second, text: 'Three lines' }]);

  store.edit('s1', second!.id);
  store.clear('s1');
  expect(store.get('s1')).toMatchObject({ draft: [], editing: null });
  expect(typed.keys()).toEqual([]);
});

it('takes from storage only what it understands', () => {
  const stored = [null, note, { ...note, id: 'a1', label: 7, pos: 'x' }, { id: 'a2', text: 'x' }];
  const { typed, draft } = createStore();
  typed.set('notes:s1', stored);
  expect(draft()).toEqual([{ ...note, id: 'a1' }]);
});
