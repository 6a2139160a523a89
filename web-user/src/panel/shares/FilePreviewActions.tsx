import { useState } from 'react';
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
}

/** Opens a file of a project in the browser, and shares it. */
export function FilePreviewActions({ projectId, path }: FilePreviewActionsProps) {
  const t = useT();
  const [isSharing, setSharing] = useState(false);
  const { open, opening, error } = usePreviewWindow();
  const request = { project_id: projectId, path };
  return (
    <>
      <Button size="sm" busy={opening !== undefined} onClick={() => void open(request)}>
        {t(texts.previewFile)}
      </Button>
      <Button size="sm" onClick={() => setSharing(true)}>
        {t(texts.shareFile)}
      </Button>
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
