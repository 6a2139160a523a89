import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import { createPageMemory } from '#app/pageMemory.ts';
import { typedOf } from '#app/typed/index.ts';
import { createComposerDraft } from './composerDraft.ts';

/** What waits beside a text. Gone with the page, as the text isn't. */
export interface DraftFiles {
  files: readonly File[];
}

const memories = createPageMemory<DraftFiles>();

/** The files that wait in the composer of a draft, whatever the user looks at meanwhile. */
export function draftFilesOf(key: string): DraftFiles {
  const known = memories.get(key);
  if (known) return known;
  const memory = { files: [] };
  memories.set(key, memory);
  return memory;
}

/** Takes what is half-written along to another composer. */
export function moveDraft(storage: PlatformStorage, from: string, to: string): void {
  const typed = typedOf(storage);
  const text = createComposerDraft(typed, from).getText();
  if (text) createComposerDraft(typed, to).insert(text, 'append');
  typed.drop(from);
  const [left, memory] = [draftFilesOf(from), draftFilesOf(to)];
  memory.files = [...memory.files, ...left.files];
  left.files = [];
}
