import type { Session } from '@qd/contracts/session.ts';
import { capabilitiesOf } from '../capabilities.ts';
import { ServiceError, sessionOf, type OperationHandlers } from '../operation.ts';
import { readFlag, requireText } from '../params.ts';

/** From the one that asks for everything to the one that asks for nothing. */
const PERMISSION_MODES = ['ask', 'auto', 'full'];

/** What a computer's owner lets tasks do there at most, as the place of a mode. */
const PERMISSION_CAPS: Record<string, number> = { default: 0, auto: 1, full: 2 };

const ULTRACODE_SOURCES: ReadonlySet<string> = new Set([
  'user_subscription',
  'user_api_key',
  'gateway_issued',
]);

/** How a session works, from its next step on. */
export const sessionControlHandlers: OperationHandlers = {
  'session.SetPermissionMode'(params, context) {
    const log = sessionOf(params, context);
    const permission_mode = requireText(params, 'permission_mode');
    const place = PERMISSION_MODES.indexOf(permission_mode);
    if (place < 0) throw invalid({ field: 'permission_mode' });
    if (permission_mode === 'full' && readFlag(params, 'confirm_full_access') !== true) {
      throw invalid({ field: 'confirm_full_access' });
    }
    const { session } = log;
    if (session.state === 'archived') throw new ServiceError('CONFLICT');
    const isFixed = session.origin === 'assistant' || session.kind === 'system_repair';
    const highest = PERMISSION_CAPS[session.permission_cap ?? 'full'] ?? PERMISSION_MODES.length;
    if (isFixed || place > highest) throw new ServiceError('FORBIDDEN');
    log.update({ permission_mode });
    return log.session;
  },

  'session.SetUltracode'(params, context) {
    const log = sessionOf(params, context);
    const enabled = readFlag(params, 'enabled');
    if (enabled === undefined) throw invalid({ field: 'enabled' });
    const cause = enabled ? ultracodeFault(log.session) : undefined;
    if (cause) throw invalid({ reason: 'ultracode_not_available', cause });
    log.update({ ultracode: enabled });
    return log.session;
  },
};

/** The cause by which clients explain why a session can't split its work. */
function ultracodeFault({ harness, model, credential_source }: Session): string | undefined {
  if (harness !== 'claude_code') return 'not_claude_code';
  if (!capabilitiesOf(harness).supports_ultracode) return 'capability_missing';
  if (!model) return 'model_not_selected';
  return ULTRACODE_SOURCES.has(credential_source ?? '') ? undefined : 'source_not_eligible';
}

function invalid(details: Record<string, string>): ServiceError {
  return new ServiceError('INVALID_ARGUMENT', undefined, details);
}
