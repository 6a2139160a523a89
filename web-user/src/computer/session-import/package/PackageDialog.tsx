/*
 * Shows a dialog that takes one package file, checks its name and size at once, and reads its
 * manifest when the user asks for the preview. The main button has two roles: it starts the
 * reading, and once a preview exists it hands the file to the caller, who does the import.
 * Choosing another file clears the preview, so the steps begin again. The preview row keeps no
 * state; its checkbox reports upwards, and without the tick the import button is disabled.
 */
import { useRef, useState } from 'react';
import { relativeTime } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  Dialog,
  DialogActions,
  formatFileSize,
  HarnessIcon,
  Icon,
  Status,
} from '#kit/ui/index.ts';
import { checkCshareFile } from './importCshareFile.ts';
import { packageTexts as texts } from './packageTexts.ts';
import { readCshareManifest, type CshareManifest } from './readCshareManifest.ts';

export interface PackageDialogProps {
  onClose: () => void;
  onImport: (file: File) => void;
}

interface Preview {
  /** Absent when it can't be read. The package may be imported all the same. */
  manifest?: CshareManifest;
  checked: boolean;
}

/** Lets the user choose a session package and see what is in it. */
export function PackageDialog({ onClose, onImport }: PackageDialogProps) {
  const t = useT();
  const picker = useRef<HTMLInputElement>(null);
  const chooser = useRef<HTMLButtonElement>(null);
  // A ref beside the state, because showPreview goes on after an await and would still see the
  // file of the render it started in.
  const latestFile = useRef<File>(undefined);
  const [file, setFile] = useState<File>();
  const [preview, setPreview] = useState<Preview>();
  const [isReading, setIsReading] = useState(false);
  // Worked out at each render and not stored, so it can't disagree with the file on show.
  const fault = file && checkCshareFile(file);

  function choose(chosen: File | undefined): void {
    latestFile.current = chosen;
    setFile(chosen);
    setPreview(undefined);
    setIsReading(false);
  }

  async function showPreview(chosen: File): Promise<void> {
    setIsReading(true);
    const manifest = await readCshareManifest(chosen);
    // If A is being read when B is chosen, A's manifest comes too late and is dropped. The busy
    // mark is left alone as well, since by then it may belong to the reading of B.
    if (latestFile.current !== chosen) return;
    // The preview is set even without a manifest, as that is what turns the button into the import
    // button.
    setPreview({ ...(manifest && { manifest }), checked: true });
    setIsReading(false);
  }

  return (
    <Dialog
      title={t(texts.fromFile)}
      width={480}
      closable
      initialFocus={chooser}
      onClose={onClose}
      footer={
        <DialogActions onCancel={onClose}>
          {preview && file ? (
            <Button variant="primary" disabled={!preview.checked} onClick={() => onImport(file)}>
              {t(texts.import)}
            </Button>
          ) : (
            <Button
              variant="primary"
              busy={isReading}
              disabled={!file || fault !== undefined}
              onClick={() => file && void showPreview(file)}
            >
              {t(texts.preview)}
            </Button>
          )}
        </DialogActions>
      }
    >
      <p>{t(texts.intro)}</p>
      <div className="im-c">
        <Button ref={chooser} variant="plain" onClick={() => picker.current?.click()}>
          {t(texts.choose)}
        </Button>
        <input
          ref={picker}
          type="file"
          hidden
          accept=".cshare"
          aria-label={t(texts.choose)}
          onChange={({ target }) => {
            // The file must be taken out first: clearing the value below also empties the input's
            // list of files.
            choose(target.files?.[0]);
            // So that the same file can be chosen again.
            target.value = '';
          }}
        />
        {fault ? (
          <small className="bad" role="alert">
            {t(fault)}
          </small>
        ) : (
          <Status as="small">
            {file
              ? t(texts.file, { name: file.name, size: formatFileSize(file.size) })
              : t(texts.chooseHint)}
          </Status>
        )}
      </div>
      {preview && file && (
        <CsharePreviewRow
          file={file}
          preview={preview}
          onToggle={(checked) => setPreview({ ...preview, checked })}
        />
      )}
    </Dialog>
  );
}

interface CsharePreviewRowProps {
  file: File;
  preview: Preview;
  onToggle: (checked: boolean) => void;
}

function CsharePreviewRow({ file, preview, onToggle }: CsharePreviewRowProps) {
  const t = useT();
  const { manifest = {}, checked } = preview;
  const { source, counts, last_active_at, created_at } = manifest;
  // Uses || and not ??, so that a title of nothing but spaces, empty after trim, also gives way to
  // the file name.
  const title = manifest.title?.trim() || file.name;
  const ago = t(relativeTime(last_active_at ?? created_at));
  return (
    <label className="im-r im-p" data-on={checked || undefined}>
      <input
        type="checkbox"
        aria-label={title}
        checked={checked}
        onChange={({ target }) => onToggle(target.checked)}
      />
      {source === 'claude_code' || source === 'codex' ? (
        <HarnessIcon harness={source} size={15} />
      ) : (
        <Icon name="download" size={15} />
      )}
      <span className="cut">{title}</span>
      {counts && <small>{t(texts.messages, { n: counts.messages })}</small>}
      {ago && <time>{ago}</time>}
    </label>
  );
}
