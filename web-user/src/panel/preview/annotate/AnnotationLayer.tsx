/*
 * Chooses what lies over the previewed page: the editor while a note is open, else a hint with a
 * button to finish while the mode is on, else nothing. The mode decides all of this, and the refs
 * are only passed through to the editor.
 */
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Status } from '#kit/ui/index.ts';
import { previewTexts } from '../model/index.ts';
import './annotate.css';
import { AnnotationEditor, type AnnotationEditorProps } from './AnnotationEditor.tsx';
import type { AnnotationMode } from './useAnnotationMode.ts';

export interface AnnotationLayerProps extends Pick<
  AnnotationEditorProps,
  'boxRef' | 'focusBackRef'
> {
  mode: AnnotationMode;
}

/** What stands over a page while the user writes notes on it. */
export function AnnotationLayer({ mode, ...refs }: AnnotationLayerProps) {
  const t = useT();
  const { editor } = mode;
  if (editor) {
    const { tabId, selector, noteId } = editor;
    // Another element or note gives another key, such as [1,"h1",null] for a new note, so the
    // editor mounts again and takes the focus.
    return (
      <AnnotationEditor
        key={JSON.stringify([tabId, selector, noteId])}
        note={editor}
        mode={mode}
        {...refs}
      />
    );
  }
  if (!mode.on) return null;
  return (
    <Status as="div" className="pv-hint">
      <span>{t(previewTexts.pickHint)}</span>
      <Button variant="ghost" size="sm" className="toast-act" onClick={() => mode.setOn(false)}>
        {t(commonWords.done)}
      </Button>
    </Status>
  );
}
