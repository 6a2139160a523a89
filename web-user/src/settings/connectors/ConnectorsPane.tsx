/*
 * Assembles the settings page for connected accounts and owns what its sections share: one list of
 * grants, one catalog and the attempts to connect. The attempts live here and not in the sections,
 * so that a result coming back from outside can be led to the one that waits for it. Each section
 * gets the grants and its attempt, and shows them.
 */
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, ErrorBanner, errorMessage, PageTitle } from '#kit/ui/index.ts';
import { paneNames } from '../page/paneNames.ts';
import { AppConnectors } from './AppConnectors.tsx';
import { BUILTIN_CONNECTOR_CATALOG, loadCatalog } from './catalog.ts';
import './connectors.css';
import { connectorsTexts as texts } from './connectorsTexts.ts';
import { GithubConnector } from './GithubConnector.tsx';
import { GmailConnectorSection } from './GmailConnectorSection.tsx';
import { githubFingerprint, gmailFingerprint } from './grants.ts';
import { useAppConnections } from './useAppConnections.ts';
import { useAuthorization } from './useAuthorization.ts';
import { useConnectorResults } from './useConnectorResults.ts';
import { useGrants } from './useGrants.ts';

export interface ConnectorsPaneProps {
  /** The place that the user has come for: `github`. */
  focus?: string;
}

/** The user's accounts elsewhere, in whose name cloud tasks work there. */
export function ConnectorsPane({ focus }: ConnectorsPaneProps) {
  const t = useT();
  const { call } = useSettingsEnv();
  const grants = useGrants();
  const loadedCatalog = useAsyncData(() => loadCatalog(call), [call]);
  // The built-in list stands in while the catalog loads and when it can't be loaded, so the rows
  // don't depend on that request.
  const catalog = loadedCatalog.data ?? BUILTIN_CONNECTOR_CATALOG;
  const entryOf = (provider: string) => catalog.find((entry) => entry.provider === provider);
  const githubEntry = entryOf('github');
  const hasGmail = entryOf('gmail') !== undefined;

  // Both hooks run even if the catalog lacks the provider, as hooks must not be conditional. Only
  // the rows depend on the catalog.
  const github = useAuthorization(GITHUB, grants);
  const gmail = useAuthorization(GMAIL, grants);
  const apps = useAppConnections(catalog, grants);
  useConnectorResults(grants, (provider) => {
    if (provider === 'github') return github;
    // Without a Gmail entry there is no section to show the outcome, so the result finds no
    // waiter.
    if (provider === 'gmail') return hasGmail ? gmail : undefined;
    return apps.waiterOf(provider);
  });

  // One banner serves both loads. If both fail, the grants' error shows first, and Retry reloads
  // only the one shown.
  const failed = grants.error === undefined ? loadedCatalog : grants;
  return (
    <>
      <PageTitle title={t(paneNames.connectors)} desc={t(texts.desc)} />
      <ErrorBanner
        error={failed.error}
        format={errorMessage}
        onRetry={() => void failed.reload()}
      />
      {github.isUnavailable && <Banner>{t(commonWords.comingSoon)}</Banner>}
      {githubEntry && (
        <GithubConnector
          entry={githubEntry}
          grants={grants}
          authorization={github}
          isWanted={focus === 'github'}
        />
      )}
      {hasGmail && <GmailConnectorSection grants={grants} authorization={gmail} />}
      {/* Before the grants are there, nobody can tell which apps are connected. */}
      {(grants.data || !grants.loading) && (
        <AppConnectors catalog={catalog} grants={grants} connections={apps} />
      )}
    </>
  );
}

/**
 * Outside the component, so that the hook gets the same object at each render.
 */
const GITHUB = {
  provider: 'github',
  name: 'GitHub',
  operation: 'connector.StartGithubConnect',
  fingerprint: githubFingerprint,
  expiredWhy: texts.githubPageExpired,
  hidesDenial: true,
} as const;

const GMAIL = {
  provider: 'gmail',
  name: 'Gmail',
  operation: 'connector.StartGmailConnect',
  fingerprint: gmailFingerprint,
  beginsInDialog: true,
} as const;
