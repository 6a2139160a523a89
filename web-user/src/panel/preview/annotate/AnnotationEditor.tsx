/*
 * Shows the form for one note and places it next to the element's rectangle. The text lives in the
 * mode, not here: each change goes out through it and comes back with the note. Saving works by
 * button or by key, and both refuse a blank text.
 */
import { useLayoutEffect, useRef, type KeyboardEvent, type RefObject } from 'react';
import { detectOs } from '#app/shortcuts/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, IconButton, TrashIcon, useRefElement } from '#kit/ui/index.ts';
import { ANNOTATION_LIMITS, previewTexts } from '../model/index.ts';
import { placeAnnotationEditor } from './placeAnnotationEditor.ts';
import type { AnnotationMode } from './useAnnotationMode.ts';
import type { EditedNote } from './useOpenNote.ts';

export interface AnnotationEditorProps {
  note: EditedNote;
  mode: Pick<AnnotationMode, 'write' | 'discard' | 'save' | 'remove'>;
  /** The element that the page fills. */
  boxRef: RefObject<HTMLElement | null>;
  /** Takes the keyboard from the editor when that closes. */
  focusBackRef: RefObject<HTMLElement | null>;
}

/** The text of one note, beside the element that it is about. */
export function AnnotationEditor({ note, mode, boxRef, focusBackRef }: AnnotationEditorProps) {
  const { label, snippet, text, rect, noteId } = note;
  const t = useT();
  const editor = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const isBlank = text.trim() === '';
  // A note gets its id when it is first saved. Without one there is nothing to delete, and the
  // labels speak of adding.
  const isNew = noteId === undefined;

  // The cleanup of a layout effect runs while the editor is still in the document, so it can tell
  // whether the focus is inside. After removal the browser would already have dropped that focus.
  useLayoutEffect(() => {
    const element = editor.current;
    // Taken now, since the refs may be empty or point elsewhere by the time of the cleanup.
    const focusBack = focusBackRef.current;
    field.current?.focus({ preventScroll: true });
    return () => {
      // A focus that the user has already moved elsewhere is left alone.
      if (element?.contains(document.activeElement)) focusBack?.focus({ preventScroll: true });
    };
  }, [focusBackRef]);

  function saveByKey(event: KeyboardEvent): void {
    const isSave = event.key === 'Enter' && (event.metaKey || event.ctrlKey);
    // Enter may also confirm a word in an input method, which must not save the note.
    if (!isSave || isBlank || isComposing(event.nativeEvent)) return;
    event.preventDefault();
    mode.save(text);
  }

  // The fallback size serves until the box element is there.
  const { clientWidth: w = 560, clientHeight: h = 600 } = useRefElement(boxRef) ?? {};
  return (
    <div
      ref={editor}
      className="pv-ed"
      role="dialog"
      aria-label={t(isNew ? previewTexts.addNote : previewTexts.editNote)}
      style={placeAnnotationEditor(rect, { w, h })}
    >
      <header>
        <code className="cut">{label || t(previewTexts.element)}</code>
        {snippet && <span className="cut">{snippet}</span>}
      </header>
      <textarea
        ref={field}
        rows={3}
        maxLength={ANNOTATION_LIMITS.text}
        aria-label={t(previewTexts.noteText)}
        placeholder={t(previewTexts.notePh)}
        value={text}
        onChange={({ target }) => mode.write(target.value)}
        onKeyDown={saveByKey}
      />
      <footer>
        {!isNew && (
          <IconButton
            icon={<TrashIcon />}
            label={t(previewTexts.deleteNote)}
            onClick={mode.remove}
          />
        )}
        <span className="sp" />
        <Button variant="ghost" onClick={mode.discard}>
          {t(commonWords.cancel)}
        </Button>
        <Button variant="primary" disabled={isBlank} onClick={() => mode.save(text)}>
          {t(isNew ? commonWords.add : commonWords.save)}
          <kbd aria-hidden>{detectOs() === 'mac' ? '⌘⏎' : 'Ctrl⏎'}</kbd>
        </Button>
      </footer>
    </div>
  );
}
