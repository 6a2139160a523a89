/*
 * Shows the GitHub account as one row and opens from it either the authorization dialog or the
 * sheet for managing access. The row follows the list of grants, and the dialog follows the
 * attempt handed in by the caller, so the two can change independently. When the user has come for
 * this row, it is scrolled into view and marked briefly, as soon as it exists.
 */
import type { ConnectorCatalogEntry } from '@qd/contracts/connector.ts';
import { useEffect, useRef, useState, type RefObject } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, LoadingRow, prefersReducedMotion, SettingsSection } from '#kit/ui/index.ts';
import { AuthorizationDialog } from './AuthorizationDialog.tsx';
import { ConnectorAccessSheet } from './ConnectorAccessSheet.tsx';
import { ConnectorEntryLogo } from './ConnectorEntryLogo.tsx';
import { ConnectorRow } from './ConnectorRow.tsx';
import { connectorsTexts as texts } from './connectorsTexts.ts';
import { useConnectorToasts } from './connectorToasts.ts';
import { accountName, grantOf, isExpired } from './grants.ts';
import { useServiceText } from './serviceText.ts';
import type { Authorization } from './useAuthorization.ts';
import type { Grants } from './useGrants.ts';

const NAME = 'GitHub';
/** Where the user sees which repositories the app may open. */
const INSTALLED_APPS = 'https://github.com/settings/installations';
/**
 * In milliseconds, counted from the scroll's start and not from its end.
 */
const MARKED_MS = 1700;

export interface GithubConnectorProps {
  entry: ConnectorCatalogEntry;
  grants: Grants;
  authorization: Authorization;
  /** The user has come for this row. */
  isWanted: boolean;
}

export function GithubConnector({ entry, grants, authorization, isWanted }: GithubConnectorProps) {
  const t = useT();
  const serviceText = useServiceText();
  const toasts = useConnectorToasts();
  const [isManaging, setIsManaging] = useState(false);
  const row = useRef<HTMLDivElement>(null);
  // Waits for the grants, because the row isn't rendered before them and the ref would be null.
  const isMarked = useMark(row, isWanted && grants.data !== undefined);

  const { flow, isStarting, start } = authorization;
  // Undefined both while the list is missing and when it has no GitHub account. The buttons are
  // rendered only with the list, so Connect appears just in the second case.
  const grant = grants.data && grantOf(grants.data, 'github');
  const expired = grant && isExpired(grant);
  // Set only for a failure that has a known reason. Without one, the dialog falls back to the text
  // for a cancelled authorization.
  const why = flow?.step === 'failed' ? flow.why : undefined;
  return (
    <>
      {(grants.data || grants.loading) && <SettingsSection title={t(texts.code)} />}
      {!grants.data && grants.loading && <LoadingRow card />}
      {grants.data && (
        <div className="sgroup">
          <ConnectorRow
            ref={row}
            entry={{ ...entry, name: NAME }}
            hasInfo
            marked={isMarked}
            state={grant && { isExpired: expired, account: accountName(grant) }}
            summary={serviceText(entry.summary)}
            warning={expired ? t(texts.githubExpired) : undefined}
          >
            {expired && (
              <Button variant="primary" size="sm" busy={isStarting} onClick={() => void start()}>
                {t(commonWords.reconnect)}
              </Button>
            )}
            {grant ? (
              <Button key="main" variant="ghost" size="sm" onClick={() => setIsManaging(true)}>
                {t(commonWords.manage)}
              </Button>
            ) : (
              <Button
                key="main"
                variant="primary"
                size="sm"
                busy={isStarting}
                onClick={() => void start()}
              >
                {t(commonWords.connect)}
              </Button>
            )}
          </ConnectorRow>
        </div>
      )}
      {flow && (
        <AuthorizationDialog
          authorization={authorization}
          flow={flow}
          waitingText={t(texts.githubPageOpened)}
          failedText={why ? t(texts.openToTryAgain, { why: t(why) }) : t(texts.githubCancelled)}
          retryLabel={t(texts.tryAgain)}
        />
      )}
      {isManaging && grant && (
        <ConnectorAccessSheet
          key={grant.connector_ref}
          connectorRef={grant.connector_ref}
          provider="github"
          name={NAME}
          logo={<ConnectorEntryLogo entry={entry} />}
          desc={t(texts.githubSummary)}
          githubManageUrl={INSTALLED_APPS}
          disconnectNote={t(texts.disconnectGithub)}
          onClose={() => setIsManaging(false)}
          onRevoked={() => {
            // The sheet depends on this flag as well as on the grant, so it closes at once and
            // doesn't wait for the reload.
            setIsManaging(false);
            toasts.disconnected(NAME);
            // The row takes its state from the list alone. Without the reload it would go on
            // showing the account that was just disconnected.
            void grants.reload();
          }}
        />
      )}
    </>
  );
}

/** Brings the element into view and marks it for a moment, once. */
function useMark(element: RefObject<HTMLElement | null>, isReady: boolean): boolean {
  const [isMarked, setIsMarked] = useState(false);
  // A ref and not state: it has to outlast changes of isReady, and setting it needs no render.
  const wasShown = useRef(false);
  useEffect(() => {
    // When the grants go away and come back, isReady turns true again. The page must not jump a
    // second time under the user's hands.
    if (!isReady || wasShown.current) return undefined;
    wasShown.current = true;
    element.current?.scrollIntoView({
      block: 'center',
      behavior: prefersReducedMotion() ? 'instant' : 'smooth',
    });
    // The mark needs a render of its own, since it is set in an effect, after the row has been
    // drawn without it.
    setIsMarked(true);
    const timer = setTimeout(() => setIsMarked(false), MARKED_MS);
    return () => clearTimeout(timer);
  }, [element, isReady]);
  return isMarked;
}
