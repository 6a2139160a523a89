import { useMemo } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import {
  annotationStore,
  buildAnnotationsAttachment,
  useAnnotationDraft,
} from '#panel/preview/model/index.ts';
import type { ComposerAnnotations } from '../useAttachments.tsx';
import { AnnotationsChip } from './AnnotationsChip.tsx';

/**
 * The notes that the user has left on the session's previews, for its composer. `onEdit` is to show
 * the preview, where the note is then open for changes.
 */
export function useComposerAnnotations(
  sessionId: string,
  onEdit?: () => void,
): ComposerAnnotations {
  const { draft } = useAnnotationDraft(sessionId);
  const latestEdit = useLatest(onEdit);
  const canEdit = onEdit !== undefined;

  return useMemo(() => {
    const attachment = buildAnnotationsAttachment(draft, newRef()) ?? undefined;
    function edit(id: string): void {
      annotationStore.edit(sessionId, id);
      latestEdit.current?.();
    }
    return {
      attachment,
      chip: attachment && (
        <AnnotationsChip
          notes={draft}
          onEdit={canEdit ? edit : undefined}
          onRemove={(id) => annotationStore.remove(sessionId, id)}
          onClear={() => annotationStore.clear(sessionId)}
        />
      ),
      // Notes that were written while the message was on its way belong to the next one.
      onSent() {
        for (const { id } of draft) annotationStore.remove(sessionId, id);
      },
    };
  }, [draft, sessionId, canEdit, latestEdit]);
}

function newRef(): string {
  return `ann_${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`;
}
