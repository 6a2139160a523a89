import type { OperationHandlers } from '../operation.ts';
import { defineTable } from '../state.ts';

/** Access to an account elsewhere. */
export interface ConnectorGrant {
  connector_ref: string;
  user_id: string;
  type: string;
  status: string;
  account_login?: string;
}

export const connectorGrants = defineTable<ConnectorGrant>('connector-grants');

export const connectorHandlers: OperationHandlers = {
  'connector.ListGrants': (_params, { state, user }) => ({
    grants: [...connectorGrants(state).values()].filter(({ user_id }) => user_id === user.user_id),
  }),
};
