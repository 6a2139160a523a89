import type { OperationHandlers } from '../operation.ts';

/** Access to an account elsewhere. */
export interface ConnectorGrant {
  connector_ref: string;
  user_id: string;
  type: string;
  status: string;
  account_login?: string;
}

export const connectorHandlers: OperationHandlers = {
  'connector.ListGrants': (_params, { state, user }) => ({
    grants: [...state.table<ConnectorGrant>('connector-grants').values()].filter(
      ({ user_id }) => user_id === user.user_id,
    ),
  }),
};
