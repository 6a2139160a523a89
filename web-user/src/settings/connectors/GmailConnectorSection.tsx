/*
 * Shows the Gmail account as a row and leads through connecting it: first the picker for the kind
 * of access, then the authorization dialog, which takes the picker's place as soon as the attempt
 * has a flow. An expired account skips the picker and reconnects with the access it had. The sheet
 * for managing the account leads back into either path.
 */
import type { ConnectorCatalogEntry } from '@qd/contracts/connector.ts';
import { useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, LoadingRow, SettingsSection } from '#kit/ui/index.ts';
import { AuthorizationDialog } from './AuthorizationDialog.tsx';
import { BUILTIN_CONNECTOR_CATALOG } from './catalog.ts';
import { ConnectorAccessSheet } from './ConnectorAccessSheet.tsx';
import { ConnectorEntryLogo } from './ConnectorEntryLogo.tsx';
import { ConnectorRow } from './ConnectorRow.tsx';
import { connectorsTexts as texts } from './connectorsTexts.ts';
import { useConnectorToasts } from './connectorToasts.ts';
import {
  GmailScopePicker,
  gmailTier,
  gmailTierTitle,
  type GmailTier,
} from './GmailScopePicker.tsx';
import { accountName, grantOf, isExpired, isSendingOnly } from './grants.ts';
import type { Authorization } from './useAuthorization.ts';
import type { Grants } from './useGrants.ts';

const NAME = 'Gmail';
/** Explains itself in its own words, whatever the service's list says. */
const ENTRY: ConnectorCatalogEntry = BUILTIN_CONNECTOR_CATALOG.find(
  ({ provider }) => provider === 'gmail',
)!;

export interface GmailConnectorSectionProps {
  grants: Grants;
  authorization: Authorization;
}

export function GmailConnectorSection({ grants, authorization }: GmailConnectorSectionProps) {
  const t = useT();
  const toasts = useConnectorToasts();
  const [isManaging, setIsManaging] = useState(false);
  // Serves as the choice and as the open state of the picker: undefined means closed.
  const [picked, setPicked] = useState<GmailTier>();

  // One attempt serves the row, the picker and the dialog. The Reconnect button therefore shows
  // itself busy only while neither of the other two is open.
  const { flow, isStarting, isUnavailable, start, cancel } = authorization;
  const grant = grants.data && grantOf(grants.data, 'gmail');
  const expired = grant && isExpired(grant);
  const sendingOnly = grant && isSendingOnly(grant);
  // Without a grant this is read_send, so a first connection begins with that choice.
  const tier = gmailTier(grant?.scope_tier);
  // An account that can only send starts at read_send, the access it lacks, so the user can
  // authorize without changing the choice.
  const openPicker = () => setPicked(sendingOnly ? 'read_send' : tier);
  const reconnect = () => void start({ scope_tier: tier });

  async function authorize(scope_tier: GmailTier): Promise<void> {
    // The picker closes only if the start has succeeded. Otherwise it stays with the user's
    // choice, ready for another try.
    if (await start({ scope_tier })) setPicked(undefined);
  }

  // An expired account gets only the warning about expiry, even if its access was partial as well.
  const warning = expired ? texts.gmailExpired : sendingOnly && texts.gmailPartial;
  // A step other than failed gives false, and a failure without a reason gives undefined. Both
  // fall back to the general text.
  const why = (flow?.step === 'failed' && flow.why) || texts.googleNotCompleted;
  return (
    <>
      {(grants.data || grants.loading || isUnavailable) && (
        <SettingsSection title={t(texts.email)} />
      )}
      {isUnavailable && <Banner>{t(commonWords.comingSoon)}</Banner>}
      {!grants.data && grants.loading && <LoadingRow card />}
      {grants.data && (
        <div className="sgroup">
          <ConnectorRow
            entry={ENTRY}
            hasInfo
            state={
              grant && {
                isExpired: expired,
                account: accountName(grant),
                use: expired ? '' : t(sendingOnly ? texts.sendOnly : gmailTierTitle(tier)),
              }
            }
            warning={warning ? t(warning) : undefined}
          >
            {expired && (
              <Button
                variant="primary"
                size="sm"
                busy={isStarting && !flow && !picked}
                onClick={reconnect}
              >
                {t(commonWords.reconnect)}
              </Button>
            )}
            {grant ? (
              <Button key="main" variant="ghost" size="sm" onClick={() => setIsManaging(true)}>
                {t(commonWords.manage)}
              </Button>
            ) : (
              <Button key="main" variant="primary" size="sm" onClick={openPicker}>
                {t(commonWords.connect)}
              </Button>
            )}
          </ConnectorRow>
        </div>
      )}
      {picked && !flow && (
        <GmailScopePicker
          isChange={grant !== undefined}
          tier={picked}
          onChange={setPicked}
          isUnchanged={grant !== undefined && !sendingOnly && picked === grant.scope_tier}
          isStarting={isStarting}
          onAuthorize={() => void authorize(picked)}
          onClose={() => {
            // Closing the picker must also end a start that is still under way, or its page could
            // open after the user has given up.
            cancel();
            setPicked(undefined);
          }}
        />
      )}
      {flow && (
        <AuthorizationDialog
          authorization={authorization}
          flow={flow}
          waitingText={t(texts.googlePageOpened)}
          failedText={t(texts.openToTryAgain, { why: t(why) })}
          retryLabel={t(texts.openAgain)}
        />
      )}
      {isManaging && grant && (
        <ConnectorAccessSheet
          key={grant.connector_ref}
          connectorRef={grant.connector_ref}
          provider="gmail"
          name={NAME}
          logo={<ConnectorEntryLogo entry={ENTRY} />}
          desc={t(texts.gmailDesc)}
          disconnectNote={t(texts.disconnectGmail)}
          onGrant={(reauth) => {
            // The sheet makes way first. Reauthorizing then goes straight to Google with the
            // present tier, while a change of access asks for the new tier.
            setIsManaging(false);
            if (reauth) reconnect();
            else openPicker();
          }}
          onClose={() => setIsManaging(false)}
          onRevoked={() => {
            setIsManaging(false);
            toasts.disconnected(NAME);
            // Brings the row back to Connect, since it shows what the list says.
            void grants.reload();
          }}
        />
      )}
    </>
  );
}
