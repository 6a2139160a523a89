import { useState } from 'react';
import { createPortal } from 'react-dom';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import { CreateShareDialog } from './CreateShareDialog.tsx';
import { PreviewErrorNotice } from './PreviewErrorNotice.tsx';
import './shares.css';
import { shareTexts as texts } from './shareTexts.ts';
import { usePreviewWindow } from './usePreviewWindow.ts';

export interface FilePreviewActionsProps {
  projectId: string;
  /** Of the file, within the project. */
  path: string;
  /** The place of the buttons, when they don't stand where the failures do. */
  slot?: Element;
}

/** Opens a file of a project in the browser, and shares it. */
export function FilePreviewActions({ projectId, path, slot }: FilePreviewActionsProps) {
  const t = useT();
  const [isSharing, setSharing] = useState(false);
  const { open, opening, error } = usePreviewWindow();
  const request = { project_id: projectId, path };
  const buttons = (
    <>
      <Button size="sm" busy={opening !== undefined} onClick={() => void open(request)}>
        {t(texts.previewFile)}
      </Button>
      <Button size="sm" onClick={() => setSharing(true)}>
        {t(texts.shareFile)}
      </Button>
    </>
  );
  return (
    <>
      {slot ? createPortal(buttons, slot) : buttons}
      {error !== undefined && <PreviewErrorNotice error={error} />}
      {isSharing && (
        <CreateShareDialog
          target={{ ...request, kind: 'file' }}
          label={path}
          onClose={() => setSharing(false)}
        />
      )}
    </>
  );
}
