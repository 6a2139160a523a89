/*
 * Holds the messages that take the place of files or commits. ReadFailedNotice sorts errors: one
 * that means the project isn't in the cloud goes on to NotOnCloudNotice, the others become an
 * alert with the error's text.
 */
import { uiErrorText } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { isNotOnCloudError } from '../isNotOnCloudError.ts';
import { projectTexts } from '../texts.ts';
import { projectCodeTexts as texts } from './projectCodeTexts.ts';

export interface NotOnCloudNoticeProps {
  /**
   * `commits` and `commitsPage` differ only in the hint about the cloud; a failed reading words
   * them alike.
   */
  what: 'files' | 'commits' | 'commitsPage';
}

/** In place of files and commits that aren't in the cloud yet. */
export function NotOnCloudNotice({ what }: NotOnCloudNoticeProps) {
  const t = useT();
  return (
    <div className="empty" data-testid="not-on-cloud">
      <Icon name="cloud-off" size={22} />
      {what === 'files' ? (
        <>
          <b>{t(texts.onlyLocal)}</b>
          <p>{t(texts.onlyLocalHint)}</p>
        </>
      ) : (
        <p>{t(what === 'commits' ? texts.afterCloud : texts.afterCloudCommits)}</p>
      )}
    </div>
  );
}

export interface ReadFailedNoticeProps {
  what: NotOnCloudNoticeProps['what'];
  error: unknown;
}

/** Why there is nothing to see. That the project isn't in the cloud is no failure. */
export function ReadFailedNotice({ what, error }: ReadFailedNoticeProps) {
  const t = useT();
  // Comes before the alert is built, and passes `what` on unchanged so that the hint still fits
  // the place.
  if (isNotOnCloudError(error)) return <NotOnCloudNotice what={what} />;

  const isFiles = what === 'files';
  // In lower case, as it is put into the text of `readFailed`.
  const name = t(isFiles ? texts.files : projectTexts.commits).toLowerCase();
  return (
    <div className="empty" role="alert">
      <Icon name={isFiles ? 'folder' : 'history'} size={22} />
      <b>{t(texts.readFailed, { what: name })}</b>
      <p>{uiErrorText(error)}</p>
    </div>
  );
}
