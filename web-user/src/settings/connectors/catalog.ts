/*
 * Supplies the list of accounts that can be connected and sorts it against the grants the user
 * already has. loadCatalog asks the service and falls back to the built-in entries when the
 * service doesn't know the operation. splitAppConnectors then takes the catalog and the grants and
 * looks only at the group 'app', so the built-in GitHub and Gmail entries end up in neither of its
 * lists.
 */
import type { ConnectorCatalogEntry, ConnectorGrant } from '@qd/contracts/connector.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import type { Services } from '#app/services/services.ts';
import { connectorsTexts as texts } from './connectorsTexts.ts';
import { grantOf } from './grants.ts';

/** What can be connected before the service has said so, and where it has no list of its own. */
export const BUILTIN_CONNECTOR_CATALOG: readonly ConnectorCatalogEntry[] = [
  {
    provider: 'github',
    name: 'GitHub',
    group: 'code',
    logo_key: 'github',
    summary: texts.githubSummary,
    info: texts.githubInfo,
  },
  {
    provider: 'gmail',
    name: 'Gmail',
    group: 'mail',
    logo_key: 'gmail',
    summary: texts.gmailSummary,
    info: texts.gmailInfo,
  },
];

export async function loadCatalog(
  call: Services['call'],
): Promise<readonly ConnectorCatalogEntry[]> {
  try {
    const answer = await call('connector.ListConnectorCatalog', {});
    // An answer without entries counts as an empty catalog and doesn't bring in the built-in one.
    return answer.entries ?? [];
  } catch (error) {
    // Other failures, such as a lost connection, must reach the caller, or they would look like a
    // short catalog.
    if (isCatalogMissing(error)) return BUILTIN_CONNECTOR_CATALOG;
    throw error;
  }
}

function isCatalogMissing(error: unknown): boolean {
  if (!(error instanceof ApiError)) return false;
  const { code, status } = error;
  return code === 'NOT_IMPLEMENTED' || code === 'NOT_FOUND' || status === 404 || status === 501;
}

export interface ConnectedApp {
  entry: ConnectorCatalogEntry;
  grant: ConnectorGrant;
}

export function splitAppConnectors(
  catalog: readonly ConnectorCatalogEntry[],
  grants: readonly ConnectorGrant[],
): { connected: ConnectedApp[]; available: ConnectorCatalogEntry[] } {
  const connected: ConnectedApp[] = [];
  const available: ConnectorCatalogEntry[] = [];
  for (const entry of catalog.filter(({ group }) => group === 'app')) {
    // grantOf also gives an expired grant, so an app that needs authorizing again stays among the
    // connected ones.
    const grant = grantOf(grants, entry.provider);
    if (grant) connected.push({ entry, grant });
    else available.push(entry);
  }
  return { connected, available };
}
