import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { StartConnectRequest } from '@qd/contracts/connector.ts';
import type { SettingsEnv } from '#app/settingsEnv.ts';

export type StartOperation =
  | 'connector.StartConnect'
  | 'connector.StartGithubConnect'
  | 'connector.StartGmailConnect';

/** Ten minutes: as long as the service's own pages are good. */
export const USUAL_WAIT_MS = 10 * 60_000;

/** Gets the page on which the user authorizes, and how long it is good. */
export async function startConnect(
  { call, connectorOAuth }: Pick<SettingsEnv, 'call' | 'connectorOAuth'>,
  operation: StartOperation,
  params: Omit<StartConnectRequest, 'client'> = {},
): Promise<{ url: string; expiresAt: number }> {
  const client = connectorOAuth?.client ?? 'web';
  const answer = await call(operation, { ...params, client });
  const expiresAt = Date.parse(answer.expires_at);
  return {
    url: answer.authorize_url,
    expiresAt: Number.isNaN(expiresAt) ? serviceNow() + USUAL_WAIT_MS : expiresAt,
  };
}
