import { act, fireEvent, render, renderHook, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { useAnnotationStore } from '#panel/preview/model/index.ts';
import type { ComposerAnnotations } from '../useAttachments.tsx';
import { useComposerAnnotations } from './useComposerAnnotations.tsx';

const { current: annotationStore } = renderHook(useAnnotationStore).result;

beforeEach(() => {
  initI18n({ initial: 'en' });
  annotationStore.clear('s1');
});

const note = (text: string) => ({ url: 'http://localhost/', selector: 'h1', text });
const texts = () => annotationStore.get('s1').draft.map(({ text }) => text);

function show(onEdit = vi.fn()) {
  let latest!: ComposerAnnotations;
  function Tray() {
    latest = useComposerAnnotations('s1', onEdit);
    return latest.chip;
  }
  render(<Tray />);
  return { latest: () => latest, onEdit };
}

it('sends the notes as one attachment, and keeps those written meanwhile', () => {
  const { latest } = show();
  expect(latest().attachment).toBeUndefined();
  act(() => void annotationStore.add('s1', note('larger')));
  const sent = latest();
  expect(sent.attachment).toEqual({
    kind: 'annotations',
    ref: expect.stringMatching(/^ann_/),
    name: '1 annotation',
    annotations: [note('larger')],
  });
  act(() => void annotationStore.add('s1', note('bolder')));
  act(() => sent.onSent());
  expect(texts()).toEqual(['bolder']);
});

it('keeps a sent note that was changed while its message was on the way', () => {
  const { latest } = show();
  for (const text of ['a', 'b']) act(() => void annotationStore.add('s1', note(text)));
  const sent = latest();
  const { id } = annotationStore.get('s1').draft[1]!;
  act(() => annotationStore.update('s1', id, 'B, and bold'));
  act(() => sent.onSent());
  expect(texts()).toEqual(['B, and bold']);
});

it('lists, edits and removes notes from their chip', () => {
  const { onEdit } = show();
  for (const text of ['a', 'b', 'c']) act(() => void annotationStore.add('s1', note(text)));
  const chip = screen.getByRole('button', { name: '3 annotations' });
  act(() => chip.focus());
  fireEvent.click(screen.getByRole('button', { name: 'Delete annotation 2' }));
  expect(texts()).toEqual(['a', 'c']);
  fireEvent.click(screen.getByRole('button', { name: 'Edit annotation 2' }));
  const { draft, editing } = annotationStore.get('s1');
  expect([editing, onEdit.mock.calls.length]).toEqual([draft[1]?.id, 1]);
  expect(screen.queryByRole('dialog')).toBeNull();

  fireEvent.keyDown(chip, { key: 'Delete' });
  expect([texts(), screen.queryByRole('button')]).toEqual([[], null]);
});
