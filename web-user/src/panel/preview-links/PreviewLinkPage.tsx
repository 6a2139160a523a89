/*
 * Resolves the address of the page into a preview target and takes the user there, or shows a
 * banner with a way home when the address names none. In the client the project's chats are
 * searched first, and a chat that is found replaces this page, with the site handed over in the
 * navigation state. Otherwise the server is asked for the site's address, which opens outside the
 * client or takes over the browser window. The effect in the hook does this work and the component
 * draws its state, so a retry only has to make the effect run again.
 */
import { withoutStop } from '@qd/core/text.ts';
import { useEffect, useState } from 'react';
import { Link, useLocation, useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { PageHeader } from '#app/shell/index.ts';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, buttonClass, Icon, LoadingIndicator, Status } from '#kit/ui/index.ts';
import { previewTexts as texts } from '../preview/model/index.ts';
import { findPreviewOwnerSession } from './findPreviewOwnerSession.ts';
import { parsePreviewLink, type PreviewLinkTarget } from './previewLink.ts';
import './previewLinkPage.css';

export interface PreviewLinkPageProps {
  /** Leads the window to another address, from which there is no way back to this page. */
  leaveTo?: (url: string) => void;
}

/** Where a preview link leads that is opened by itself: on to the site, or to the chat that serves it. */
export function PreviewLinkPage({ leaveTo = leave }: PreviewLinkPageProps) {
  const t = useT();
  const { pathname, search } = useLocation();
  // The parser wants route and query as one text, such as "/p/abc/preview?port=3000", so the two
  // halves of the location are joined again.
  const target = parsePreviewLink(pathname + search);
  return (
    <div className="page-main">
      <PageHeader />
      <Status as="div" className="pvw-page">
        {target ? (
          <Opening key={siteOf(target)} target={target} leaveTo={leaveTo} />
        ) : (
          <>
            <Banner tone="danger">{t(texts.linkBroken)}</Banner>
            <Link className={buttonClass()} to="/">
              {t(texts.backHome)}
            </Link>
          </>
        )}
      </Status>
    </div>
  );
}

/**
 * Reaching a chat has no state here, because the navigation replaces the page.
 */
type OpeningState =
  | { state: 'opening' }
  | { state: 'done'; url: string }
  | { state: 'error'; error: unknown };

function Opening({
  target,
  leaveTo,
}: { target: PreviewLinkTarget } & Required<PreviewLinkPageProps>) {
  const t = useT();
  const { isClient } = useAppServices().platform.caps;
  const [opening, retry] = useOpening(target, leaveTo);

  switch (opening.state) {
    case 'opening':
      return <LoadingIndicator label={t(texts.openingPreview)} />;
    case 'done':
      return (
        <>
          <Icon name="globe" size={22} />
          <b>{t(isClient ? texts.openedInBrowser : texts.redirecting)}</b>
          <p>
            {t(texts.notOpened)}{' '}
            <ExternalLink href={opening.url}>{t(texts.clickToOpen)}</ExternalLink>
          </p>
        </>
      );
    case 'error':
      return (
        <>
          <Banner tone="danger">
            {t(texts.openFailed, { error: withoutStop(uiErrorText(opening.error)) })}
          </Banner>
          <div className="pvw-acts">
            <Button variant="primary" onClick={retry}>
              {t(commonWords.retry)}
            </Button>
            <Link className={buttonClass()} to={`/projects/${target.projectId}`}>
              {t(texts.viewProject)}
            </Link>
          </div>
        </>
      );
  }
}

function useOpening(target: PreviewLinkTarget, leaveTo: (url: string) => void) {
  const { api, platform } = useAppServices();
  const navigate = useNavigate();
  const [opening, setOpening] = useState<OpeningState>({ state: 'opening' });
  const [attempt, setAttempt] = useState(0);
  // The target is a new object after each render of the page. The effect depends on these plain
  // values instead, or each such render would open the site again.
  const { projectId, port, path, title } = target;
  const { isClient } = platform.caps;

  useEffect(() => {
    // Cleared by the cleanup. It is checked after each wait, so that a run which has been
    // superseded neither navigates, opens a window nor sets state.
    let isCurrent = true;

    async function open(): Promise<void> {
      // While developing, React begins each effect twice, and two windows would open.
      await Promise.resolve();
      if (!isCurrent) return;
      // False outside the client, where no chat is looked up and the site opens in this window.
      const sessionId = isClient && (await findPreviewOwnerSession(api, projectId, port));
      if (!isCurrent) return;
      if (sessionId) {
        const state = { openPreview: { port, path, title } };
        // Replacing the entry keeps the Back button from returning to the link, which would send
        // the user forward again.
        await navigate(`/sessions/${sessionId}`, { replace: true, state });
        return;
      }
      // The first page is asked for by leaving the path out: "/" sends only project and port, "/x"
      // sends the path too.
      const request = { project_id: projectId, port, ...(path !== '/' && { path }) };
      const url = safeUrl((await api.call('preview.OpenSite', request)).url);
      if (!isCurrent) return;
      // Set before the window is left, so that a link to click is on the page if nothing opens.
      setOpening({ state: 'done', url });
      if (isClient) platform.openExternal(url);
      else if (url) leaveTo(url);
    }
    open().catch((error: unknown) => {
      if (isCurrent) setOpening({ state: 'error', error });
    });
    return () => {
      isCurrent = false;
    };
  }, [api, platform, isClient, navigate, leaveTo, projectId, port, path, title, attempt]);

  // The attempt is a dependency of the effect, so counting it up starts a new run even though the
  // target is the same.
  function retry(): void {
    setOpening({ state: 'opening' });
    setAttempt(attempt + 1);
  }
  return [opening, retry] as const;
}

/**
 * Serves as the key of the opening, for example "abc:3000/x". Another site therefore starts
 * afresh, without the result or error of the one before. The title does not count.
 */
function siteOf({ projectId, port, path }: PreviewLinkTarget): string {
  return `${projectId}:${port}${path}`;
}

/**
 * As a function of the module it is the same at each render, which matters because the effect
 * depends on it.
 */
function leave(url: string): void {
  window.location.replace(url);
}
