import { CONNECTOR_CHANNEL } from '@qd/contracts/connector.ts';
import type { ConnectorCallback } from '@qd/core/ipc/records.ts';
import { isRecord } from '@qd/core/json.ts';
import type { ConnectorOAuthPort } from '@qd/core/platform/ports.ts';

/**
 * In a browser the user authorizes in another tab. Its last page is the service's, and tells the tabs of
 * the app how that ended.
 */
export const webConnectorNews: ConnectorOAuthPort = {
  client: 'web',
  onCallback(listener) {
    const channel = new BroadcastChannel(CONNECTOR_CHANNEL);
    channel.addEventListener('message', ({ data }) => {
      const news = readNews(data);
      if (news) listener(news);
    });
    return () => channel.close();
  },
};

function readNews(data: unknown): ConnectorCallback | undefined {
  const { provider, status, reason } = isRecord(data) ? data : {};
  if (typeof provider !== 'string') return undefined;
  if (status === 'connected') return { provider, status };
  return status === 'error' ? { provider, status, reason: String(reason) } : undefined;
}
