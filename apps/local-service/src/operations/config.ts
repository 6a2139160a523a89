/*
 * Keeps one record of settings per user and numbers its versions, so that two clients don't
 * overwrite each other unnoticed. configOf stands in with defaults until the first write.
 */
import { ServiceError, type CallContext, type OperationHandlers } from '../operation.ts';
import { readInteger } from '../params.ts';
import { defineTable } from '../state.ts';

/** A user's settings. What they mean is the clients' business. */
type ScopeConfig = Record<string, unknown> & { version: number };

const configs = defineTable<ScopeConfig>('configs');

const DEFAULTS: ScopeConfig = {
  version: 0,
  default_permission_mode: 'ask',
  default_message_delivery: 'queue',
};

export const configHandlers = {
  'config.GetConfig': (_params, context) => configOf(context),

  /** Replaces the whole record, unless another client has changed it meanwhile. */
  'config.PutConfig'(params, context) {
    const { version } = configOf(context);
    const expected = readInteger(params, 'expected_version');
    // The check is optional: without expected_version the write goes through. With version 3
    // stored, expecting 2 is a conflict, and expecting 3 stores version 4.
    if (expected !== undefined && expected !== version) throw new ServiceError('CONFLICT');

    const { expected_version: _expected, ...fields } = params;
    // The service's own fields follow the spread, so values sent for them are overridden.
    const config: ScopeConfig = {
      ...fields,
      scope: 'user',
      scope_id: context.user.user_id,
      version: version + 1,
      updated_at: new Date(context.state.now()).toISOString(),
    };
    configs(context.state).set(context.user.user_id, config);
    return config;
  },
} satisfies OperationHandlers;

function configOf(context: CallContext): ScopeConfig {
  const { user_id } = context.user;
  // Defaults have version 0, so a first write stores version 1. They aren't merged into a stored
  // record: a setting left out of a write is gone.
  return configs(context.state).get(user_id) ?? { ...DEFAULTS, scope: 'user', scope_id: user_id };
}
