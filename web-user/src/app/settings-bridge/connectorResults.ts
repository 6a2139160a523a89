import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { ConnectorCallback } from '@qd/core/ipc/records.ts';
import { onePer } from '@qd/core/onePer.ts';
import type { ConnectorOAuthPort } from '@qd/core/platform/ports.ts';
import type { Services } from '../services/services.ts';

// How an authorization ended that the user gave in the system browser. The link back carries a token,
// with which this page, signed in as the user who began, completes it at the service.

export type ConnectorResult = { provider: string } & (
  | { status: 'connected' }
  | { status: 'error'; reason: string }
);

/** Ended authorizations, for whoever waits for them. */
export interface ConnectorResults {
  /** Goes along when an authorization begins, so that it leads back here. */
  client: ConnectorOAuthPort['client'];
  onResult: (listener: (result: ConnectorResult) => void) => () => void;
}

type Api = Pick<Services, 'call'>;
type Finish = (callback: ConnectorCallback) => Promise<ConnectorResult>;

/** More than anybody begins at a time. */
const KEPT_TOKENS = 8;

export function connectorOAuthBridge(port: ConnectorOAuthPort, api: Api): ConnectorResults {
  return {
    client: port.client,
    onResult(listener) {
      let isListening = true;
      const stop = port.onCallback((callback) => {
        void finisherOf(api)(callback).then((result) => {
          if (isListening) listener(result);
        });
      });
      return () => {
        isListening = false;
        stop();
      };
    },
  };
}

const finisherOf = onePer(createConnectorFinishCache);

/** A token is good once, so whoever brings it again gets the outcome of the first time. */
export function createConnectorFinishCache(api: Api): Finish {
  const results = new Map<string, Promise<ConnectorResult>>();
  return (callback) => {
    const token = callback.status === 'pending' && callback.finish;
    if (!token) return finishConnectorResult(api, callback);

    const known = results.get(token);
    if (known) return known;
    const result = finishConnectorResult(api, callback);
    results.set(token, result);
    const [oldest] = results.keys();
    if (results.size > KEPT_TOKENS && oldest !== undefined) results.delete(oldest);
    return result;
  };
}

/** Completes what is still pending. Never rejects: a failure is a result too. */
async function finishConnectorResult(
  { call }: Api,
  callback: ConnectorCallback,
): Promise<ConnectorResult> {
  const { provider } = callback;
  if (callback.status === 'connected') return { provider, status: 'connected' };
  if (callback.status === 'error') return failed(provider, callback.reason);
  if (!callback.finish) return failed(provider, 'missing_finish');

  try {
    const { finish } = callback;
    const answer = await call('connector.FinishConnect', { finish });
    const answered = answer.provider || provider;
    return answer.status === 'connected'
      ? { provider: answered, status: 'connected' }
      : failed(answered, answer.reason);
  } catch (error) {
    return failed(
      provider,
      isApiErrorCode(error, 'FORBIDDEN') ? 'finish_rejected' : 'finish_failed',
    );
  }
}

function failed(provider: string, reason: string | undefined): ConnectorResult {
  return { provider, status: 'error', reason: reason || 'internal' };
}
