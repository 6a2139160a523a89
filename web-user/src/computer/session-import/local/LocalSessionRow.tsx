import { computerNow } from '@qd/browser/serviceClock.ts';
import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { memo } from 'react';
import { relativeTime } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { HarnessIcon, Icon } from '#kit/ui/index.ts';
import type { FailedImport } from '../outcome.ts';
import type { SelectSessions } from './GroupCheckbox.tsx';
import { importCategory, importTitle, isImportable } from './localSessions.ts';
import { localTexts as texts } from './localTexts.ts';

/** How the import of a session goes, or how it failed. */
export type ImportJob = 'running' | FailedImport;

export interface LocalSessionRowProps {
  session: LocalSession;
  /** The largest session that can be imported. */
  maxBytes: number;
  isSelected: boolean;
  disabled: boolean;
  job: ImportJob | undefined;
  onSelect: SelectSessions;
}

/** Drawn again only for changes of its own. */
export const LocalSessionRow = memo(function LocalSessionRow(props: LocalSessionRowProps) {
  const { session, isSelected, disabled, onSelect } = props;
  const t = useT();
  const title = importTitle(session);
  const canImport = isImportable(session);
  return (
    <label
      className="im-r"
      data-on={isSelected || undefined}
      data-readonly={!canImport || undefined}
    >
      <input
        type="checkbox"
        aria-label={title}
        checked={isSelected && canImport}
        disabled={disabled || !canImport}
        onChange={({ target }) => onSelect([session.id], target.checked)}
      />
      <HarnessIcon harness={session.source} size={15} />
      <span className="cut">{title}</span>
      <Note {...props} />
      <time>{t(relativeTime(session.modifiedAt, computerNow()))}</time>
    </label>
  );
});

function Note({ session, maxBytes, job }: LocalSessionRowProps) {
  const t = useT();
  if (job === 'running') {
    return (
      <small className="go">
        <Icon name="loader" size={13} />
        {t(texts.importing)}
      </small>
    );
  }
  if (job) return <small className="bad">{job.text}</small>;
  if (!isImportable(session)) {
    const size = `${Math.round(maxBytes / 1024 / 1024)} MB`;
    return <small>{t(texts.tooLarge, { size })}</small>;
  }
  const category = importCategory(session);
  return category === 'normal' ? null : <small>{t(texts[category])}</small>;
}
