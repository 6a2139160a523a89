import { ServiceError, type CallContext, type OperationHandlers } from '../operation.ts';
import { readInteger } from '../params.ts';

/** A user's settings. The service reads a few; the others it keeps for the clients. */
type ScopeConfig = Record<string, unknown> & { version: number };

const DEFAULTS: ScopeConfig = {
  version: 0,
  default_permission_mode: 'ask',
  default_message_delivery: 'queue',
};

export const configHandlers: OperationHandlers = {
  'config.GetConfig': (_params, context) => configOf(context),

  /** Replaces the whole record, unless another client has changed it meanwhile. */
  'config.PutConfig'(params, context) {
    const { version } = configOf(context);
    const expected = readInteger(params, 'expected_version');
    if (expected !== undefined && expected !== version) throw new ServiceError('CONFLICT');

    const { expected_version: _expected, ...fields } = params;
    const config: ScopeConfig = {
      ...fields,
      scope: 'user',
      scope_id: context.user.user_id,
      version: version + 1,
      updated_at: new Date(context.state.now()).toISOString(),
    };
    configs(context).set(context.user.user_id, config);
    return config;
  },
};

function configOf(context: CallContext): ScopeConfig {
  const { user_id } = context.user;
  return configs(context).get(user_id) ?? { ...DEFAULTS, scope: 'user', scope_id: user_id };
}

function configs({ state }: CallContext): Map<string, ScopeConfig> {
  return state.table<ScopeConfig>('configs');
}
