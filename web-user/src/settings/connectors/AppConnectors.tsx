import type { ConnectorCatalogEntry } from '@qd/contracts/connector.ts';
import { useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, SettingsSection } from '#kit/ui/index.ts';
import { splitAppConnectors } from './catalog.ts';
import { ConnectorAccessSheet } from './ConnectorAccessSheet.tsx';
import { ConnectorEntryLogo } from './ConnectorEntryLogo.tsx';
import { ConnectorRow } from './ConnectorRow.tsx';
import { connectorsTexts as texts } from './connectorsTexts.ts';
import { useConnectorToasts } from './connectorToasts.ts';
import { accountName } from './grants.ts';
import { useServiceText } from './serviceText.ts';
import type { AppConnections } from './useAppConnections.ts';
import type { Grants } from './useGrants.ts';

export interface AppConnectorsProps {
  catalog: readonly ConnectorCatalogEntry[];
  grants: Grants;
  connections: AppConnections;
}

/** The apps that are connected, and those that can be. */
export function AppConnectors({ catalog, grants, connections }: AppConnectorsProps) {
  const t = useT();
  const serviceText = useServiceText();
  const toasts = useConnectorToasts();
  const [managed, setManaged] = useState<string>();
  const [left, setLeft] = useState<string>();
  const { connected, available } = splitAppConnectors(catalog, grants.data ?? []);
  const sheet = connected.find(({ entry }) => entry.provider === managed);
  return (
    <>
      {connected.length > 0 && (
        <>
          <SettingsSection title={t(texts.connectedApps)} hint={connected.length} />
          <div className="sgroup">
            {connected.map(({ entry, grant }) => (
              <ConnectorRow
                key={entry.provider}
                entry={entry}
                hasInfo
                state={{ account: accountName(grant) }}
              >
                <Button variant="ghost" size="sm" onClick={() => setManaged(entry.provider)}>
                  {t(commonWords.manage)}
                </Button>
              </ConnectorRow>
            ))}
          </div>
        </>
      )}
      {available.length > 0 && (
        <>
          <SettingsSection title={t(texts.moreApps)} hint={available.length} />
          <div className="sgroup">
            {available.map((entry) => {
              const isPending = connections.isPending(entry.provider);
              const reopen = connections.reopenOf(entry.provider);
              return (
                <ConnectorRow
                  key={entry.provider}
                  entry={entry}
                  summary={isPending ? t(texts.waiting) : serviceText(entry.summary)}
                >
                  <Button
                    variant="ghost"
                    size="sm"
                    busy={isPending && !reopen}
                    // The row of an app that the user has just disconnected goes on here.
                    autoFocus={entry.provider === left}
                    onClick={reopen ?? (() => void connections.connect(entry))}
                  >
                    {t(reopen ? texts.reopenBrowser : commonWords.connect)}
                  </Button>
                </ConnectorRow>
              );
            })}
          </div>
        </>
      )}
      {sheet && (
        <ConnectorAccessSheet
          key={sheet.grant.connector_ref}
          connectorRef={sheet.grant.connector_ref}
          provider={sheet.entry.provider}
          name={sheet.entry.name}
          logo={<ConnectorEntryLogo entry={sheet.entry} />}
          desc={serviceText(sheet.entry.summary)}
          onClose={() => setManaged(undefined)}
          onRevoked={() => {
            setManaged(undefined);
            setLeft(managed);
            toasts.disconnected(sheet.entry.name);
            void grants.reload();
          }}
        />
      )}
    </>
  );
}
