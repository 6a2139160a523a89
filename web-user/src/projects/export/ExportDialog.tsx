/*
 * Draws the dialog for one project's export, with nothing fetched or stored here. The stage picks
 * the icon, the heading, the note and the button on the right, while the record supplies the
 * download link, the progress and the reason for a failed archive. Clicks go back to the owner
 * through the callbacks, and the next stage arrives as new props.
 */
import type { ProjectExport } from '@qd/contracts/project.ts';
import type { TextPair } from '@qd/core/text.ts';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, buttonClass, Dialog, Icon, Status } from '#kit/ui/index.ts';
import './export.css';
import { ExportErrorNotice } from './ExportErrorNotice.tsx';
import { exportProgressPercent, isMissingFilesError, type ExportStage } from './exportStage.ts';
import { projectExportTexts as texts } from './exportTexts.ts';

export interface ExportDialogProps {
  /** Of the project. */
  name: string;
  /**
   * Must be worked out from the same record as `exp`, since the ready button takes its link from
   * there.
   */
  stage: ExportStage;
  /**
   * Undefined until the service has answered for the current archive.
   */
  exp: ProjectExport | undefined;
  /**
   * Marks the start, retry and new link buttons as busy. Close isn't affected.
   */
  busy: boolean;
  /** Why the latest call failed. */
  error: unknown;
  onClose: () => void;
  onStart: () => void;
  onRelink: () => void;
}

/** How far a project's archive is, and the way to it. */
export function ExportDialog(props: ExportDialogProps) {
  const { name, stage, exp, busy, error, onClose, onStart, onRelink } = props;
  const t = useT();
  // Looks at the record's own reason, not at `error`, which belongs to a call. When it is true,
  // the retry button is left out, because the same files would be missing again.
  const isHopeless = stage === 'error' && isMissingFilesError(exp?.error);
  // Packing has a progress bar in place of a note. Any stage added to the type must get a note
  // here, or this doesn't compile.
  const notes: Record<Exclude<ExportStage, 'packing'>, TextPair> = {
    idle: texts.idleNote,
    ready: texts.linkNote,
    expired: texts.expiredNote,
    error: isHopeless ? texts.errorMissing : texts.errorNote,
  };

  // At most one button stands beside Close: the link when ready, a new link when expired, and
  // start or retry when idle or failed. While packing there is just Close.
  return (
    <Dialog
      title={t(texts.title)}
      height={420}
      width={520}
      closable
      onClose={onClose}
      footer={
        <>
          <span className="sp" />
          <Button onClick={onClose}>{t(commonWords.close)}</Button>
          {stage === 'ready' && (
            <ExternalLink href={exp?.download_url} className={buttonClass({ variant: 'primary' })}>
              {t(texts.downloadArchive)}
            </ExternalLink>
          )}
          {stage === 'expired' && (
            <Button variant="primary" busy={busy} onClick={onRelink}>
              {t(texts.newLink)}
            </Button>
          )}
          {(stage === 'idle' || (stage === 'error' && !isHopeless)) && (
            <Button variant="primary" busy={busy} onClick={onStart}>
              {t(stage === 'error' ? texts.retry : texts.start)}
            </Button>
          )}
        </>
      }
    >
      <div className="px">
        <Icon name={stage === 'ready' ? 'download' : 'folder'} size={22} />
        <Status as="b">{t(texts[stage])}</Status>
        <small>{name}.zip</small>
        {stage === 'packing' ? (
          <PackingProgress percent={exportProgressPercent(exp)} />
        ) : (
          <p title={stage === 'error' ? exp?.error : undefined}>{t(notes[stage])}</p>
        )}
      </div>
      {error !== undefined && <ExportErrorNotice error={error} />}
    </Dialog>
  );
}

/**
 * A percent of 0 is shown as "0%"; only undefined leaves the text blank.
 */
function PackingProgress({ percent }: { percent: number | undefined }) {
  const t = useT();
  return (
    <>
      {/* Without a value it shows that something is going on. */}
      <progress max={100} value={percent} aria-label={t(texts.packing)} />
      <small>{percent === undefined ? null : `${percent}%`}</small>
    </>
  );
}
