/*
 * Keeps the accounts that users have connected in one table, and derives from each row what a
 * client is shown. Connecting writes a whole row, and later changes go through a revision check,
 * so a client that works from an old state is refused with CONFLICT. Rows are replaced by copies
 * rather than edited in place, and a lookup goes through the owner's own grants, so another user's
 * reference is simply not found.
 */
import { randomUUID } from 'node:crypto';
import type {
  ConnectorAccess,
  ConnectorAccessRefusal,
  ConnectorGrant,
  ConnectorTool,
} from '@qd/contracts/connector.ts';
import { ServiceError, type Owner, type Params } from '../operation.ts';
import { requireText } from '../params.ts';
import { defineTable } from '../state.ts';
import { connectorOf, type Tool } from './catalog.ts';

export interface KeptGrant extends ConnectorGrant {
  user_id: string;
  /** Rises with every change. */
  revision?: number;
  /** What the user has switched, by tool. */
  switches?: Record<string, boolean>;
}

/** A disconnected account stays as `revoked`, so that whoever still shows it learns of it. */
export const connectorGrants = defineTable<KeptGrant>('connector-grants');

/**
 * Without a provider, each grant is compared with its own provider, which is true for all of them,
 * so the user's whole list comes back. Revoked grants are included, and callers filter by status
 * themselves.
 */
export function grantsOf({ state, user }: Owner, provider?: string): KeptGrant[] {
  return [...connectorGrants(state).values()].filter(
    (grant) =>
      grant.user_id === user.user_id && providerOf(grant) === (provider ?? providerOf(grant)),
  );
}

export function grantOf(params: Params, owner: Owner): KeptGrant {
  const ref = requireText(params, 'connector_ref');
  const grant = grantsOf(owner).find(({ connector_ref }) => connector_ref === ref);
  if (!grant) throw new ServiceError('NOT_FOUND');
  return grant;
}

/**
 * Falls back to `type` for grants that carry no `provider`. Grouping by provider and the catalog
 * lookup both go through here, so they agree on such rows.
 */
export const providerOf = ({ provider, type }: ConnectorGrant): string => provider ?? type ?? '';

/**
 * Reads back the account that accountFields has put into one of these three fields. connectAccount
 * recognizes a known account by this value, so a new field there needs its place here too.
 */
export const accountOf = (grant: ConnectorGrant): string =>
  grant.account_label ?? grant.account_login ?? grant.account_email ?? '';

export interface Connection {
  provider: string;
  account: string;
  scopes: string[];
  scopeTier?: ConnectorGrant['scope_tier'];
}

/** Connects an account, or gives a known one its access anew. False while another one is connected. */
export function connectAccount(owner: Owner, connection: Connection): boolean {
  const { provider, account, scopes, scopeTier } = connection;
  const grants = grantsOf(owner, provider);
  // A revoked grant can be the known one, in which case its reference, installations and switches
  // live on.
  const known = grants.find((grant) => accountOf(grant) === account);
  const others = grants.filter((grant) => grant !== known && grant.status !== 'revoked');
  // Only another active account blocks. Connecting the known account again passes, since it was
  // left out of `others`.
  if (others.some(({ status }) => status === 'active')) return false;

  // Clients show the first account that isn't disconnected, so none whose access has ended may stay.
  for (const other of others) {
    connectorGrants(owner.state).set(other.connector_ref, { ...other, status: 'revoked' });
  }
  // Scopes are replaced, not merged, so access that was dropped this time is gone. The known
  // installations come after accountFields and therefore win over its fresh one. A known grant at
  // revision 4 is stored as 5, a new one starts at 1.
  const grant: KeptGrant = {
    connector_ref: known?.connector_ref ?? `con_${randomUUID()}`,
    user_id: owner.user.user_id,
    provider,
    status: 'active',
    ...accountFields(provider, account),
    ...(known?.installations && { installations: known.installations }),
    granted_scopes: scopes,
    ...(scopeTier && { scope_tier: scopeTier }),
    created_at: new Date(owner.state.now()).toISOString(),
    revision: (known?.revision ?? 0) + 1,
    switches: known?.switches,
  };
  connectorGrants(owner.state).set(grant.connector_ref, grant);
  return true;
}

function accountFields(provider: string, account: string): Partial<ConnectorGrant> {
  if (provider === 'gmail') return { account_email: account };
  if (provider !== 'github') return { account_label: account };
  const installation = {
    account_login: account,
    installation_id: account,
    repository_selection: 'all',
  };
  return { account_login: account, installations: [installation] };
}

const STATUSES: Record<string, ConnectorAccess['status']> = {
  needs_reauth: 'reauth',
  revoked: 'revoked',
};

export function accessOf(grant: KeptGrant): ConnectorAccess {
  return {
    status: STATUSES[grant.status] ?? 'active',
    revision: grant.revision ?? 0,
    account: { label: accountOf(grant) },
    tools: (connectorOf(providerOf(grant))?.tools ?? []).map((tool) => shownTool(tool, grant)),
  };
}

/**
 * A tool without a scope counts as granted. A switch can't make up for a missing scope: with the
 * switch on and the scope absent, `enabled` is still false, and `reason` is added if the tool has
 * one.
 */
function shownTool(tool: Tool, { granted_scopes = [], switches = {} }: KeptGrant): ConnectorTool {
  const { id, label, description, scope, missing, isOffAtFirst = false, isFixed = false } = tool;
  const granted = scope === undefined || granted_scopes.includes(scope);
  // The user's own switch wins over the tool's default. Only own keys count, so an id that matches
  // something inherited from Object.prototype isn't taken for a switch.
  const isOn = Object.hasOwn(switches, id) ? switches[id] : !isOffAtFirst;
  return {
    id,
    label,
    description,
    granted,
    ...(!granted && missing && { reason: missing }),
    enabled: granted && isOn === true,
    mutable: !isFixed,
  };
}

/** Changes a grant, unless the client has an older state of it before its eyes. */
export function changeGrant(
  params: Params,
  owner: Owner,
  change: (grant: KeptGrant) => Partial<KeptGrant>,
): KeptGrant {
  const grant = grantOf(params, owner);
  // A grant without a revision counts as 0, so the client has to send 0. Leaving the parameter out
  // gives 'undefined' and is refused.
  const revision = grant.revision ?? 0;
  if (grant.status === 'revoked') throw refusal('revoked');
  // From a query it comes as text.
  if (String(params.revision) !== String(revision)) throw refusal('revision_mismatch');
  // The revision comes last, so `change` can't set it. A request with revision 3 stores 4, and a
  // second one with 3 then fails.
  const changed = { ...grant, ...change(grant), revision: revision + 1 };
  connectorGrants(owner.state).set(grant.connector_ref, changed);
  return changed;
}

export function refusal(reason: ConnectorAccessRefusal): ServiceError {
  return new ServiceError('CONFLICT', undefined, { reason });
}
