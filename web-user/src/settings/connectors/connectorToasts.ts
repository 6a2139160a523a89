/*
 * Words the toasts for a connection that was made, ended or failed, so that app rows and dialogs
 * report alike.
 */
import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { connectorsTexts as texts } from './connectorsTexts.ts';
import { accountName } from './grants.ts';

/** Says how the connection of an account went. */
export function useConnectorToasts() {
  const t = useT();
  const toast = useToast();
  return {
    connected(name: string, grant: ConnectorGrant | undefined) {
      // Undefined without a grant and '' when the grant has no label, login or email; both choose
      // the text without an account.
      const account = grant && accountName(grant);
      toast(t(account ? texts.connectedAs : texts.connectedName, { name, account: account ?? '' }));
    },
    disconnected: (name: string) => toast(t(texts.disconnectedName, { name })),
    failed(name: string, reason: TextPair | string) {
      // A plain string is shown as it is, and only a pair is translated.
      const why = typeof reason === 'string' ? reason : t(reason);
      toast(t(texts.connectFailed, { name, why }), { error: true });
    },
  };
}
