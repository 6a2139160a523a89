import { useState } from 'react';
import { useTyped } from '#app/typed/index.ts';
import {
  annotatedPage,
  useAnnotationStore,
  type PreviewAnnotation,
  type PreviewRect,
} from '../model/index.ts';

/** The note that is being written, at its element. */
export interface EditedNote extends Pick<
  PreviewAnnotation,
  'url' | 'selector' | 'label' | 'snippet' | 'text' | 'pos'
> {
  readonly tabId: number;
  /** Where the element is, in pixels of the frame. */
  readonly rect: PreviewRect;
  /** Absent for a new note. */
  readonly noteId?: string;
}

export interface OpenNote {
  readonly note: EditedNote | undefined;
  readonly open: (note: EditedNote) => void;
  /** The element is somewhere else by now. */
  readonly move: (selector: string, rect: PreviewRect) => void;
  /** Keeps what is typed, until the user picks the element again. */
  readonly close: () => void;
  readonly write: (text: string) => void;
  readonly discard: () => void;
  /** Tells whether there was room for it. */
  readonly save: (text: string) => boolean;
  readonly remove: () => void;
}

export interface OpenNoteOptions {
  sessionId: string;
  /** A note goes out of view with its tab. */
  activeTab: number;
  /** Asks a page to tell where the element is, or none any more. */
  track: (tabId: number, selector?: string) => void;
}

/** At most one note is open. Its text stands among all that is typed until it is added or discarded. */
export function useOpenNote({ sessionId, activeTab, track }: OpenNoteOptions): OpenNote {
  const notes = useAnnotationStore();
  const [opened, setOpened] = useState<EditedNote>();
  if (opened && opened.tabId !== activeTab) setOpened(undefined);
  const [text = opened?.text ?? '', write] = useTyped<string>(keyOf(sessionId, opened));

  function close(): void {
    if (opened) track(opened.tabId);
    setOpened(undefined);
  }
  function discard(): void {
    write(undefined);
    close();
  }

  return {
    note: opened && { ...opened, text },
    open(note) {
      setOpened(note);
      track(note.tabId, note.selector);
    },
    move(selector, rect) {
      if (opened?.selector === selector) setOpened({ ...opened, rect });
    },
    close,
    write,
    discard,
    save(typed) {
      if (!opened) return true;
      const { noteId, rect: _rect, ...fields } = opened;
      // One that has gone with a message in the meantime is written anew, for the next.
      const isKept = notes.get(sessionId).draft.some(({ id }) => id === noteId);
      if (noteId !== undefined && isKept) notes.update(sessionId, noteId, typed);
      else if (notes.add(sessionId, { ...fields, text: typed }) === 'too_many') return false;
      discard();
      return true;
    },
    remove() {
      if (opened?.noteId !== undefined) notes.remove(sessionId, opened.noteId);
      discard();
    },
  };
}

function keyOf(sessionId: string, note: EditedNote | undefined): string {
  const { noteId, url, selector } = note ?? {};
  return `note:${sessionId}:${noteId ?? (url && `${annotatedPage(url)} ${selector}`) ?? ''}`;
}
