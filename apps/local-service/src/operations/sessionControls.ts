import { PERMISSION_MODES } from '@qd/contracts/config.ts';
import { CREDENTIAL_SOURCES } from '@qd/contracts/models.ts';
import type { Session } from '@qd/contracts/session.ts';
import { capabilitiesOf } from '../capabilities.ts';
import { MODELS } from '../modelCatalog.ts';
import { ServiceError, sessionOf, type OperationHandlers } from '../operation.ts';
import { readFlag } from '../params.ts';
import { permissionModeOf } from './machines.ts';
import { requireConsent } from './sessions.ts';

/** How a session works, from its next step on. */
export const sessionControlHandlers = {
  'session.SetPermissionMode'(params, context) {
    const log = sessionOf(params, context);
    const permission_mode = PERMISSION_MODES.find((mode) => mode === params.permission_mode);
    if (!permission_mode) throw invalid({ field: 'permission_mode' });
    requireConsent(params);
    const { session } = log;
    if (session.state === 'archived') throw new ServiceError('CONFLICT');
    const isFixed = session.origin === 'assistant' || session.kind === 'system_repair';
    if (isFixed || permissionModeOf({ ...session, permission_mode }) !== permission_mode) {
      throw new ServiceError('FORBIDDEN');
    }
    const isHere = session.control_side === 'local';
    log.update({ permission_mode, ...(isHere && { local_permission_mode: permission_mode }) });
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
} satisfies OperationHandlers;

/** The cause by which clients explain why a session can't split its work. */
function ultracodeFault({ harness, model, credential_source }: Session): string | undefined {
  if (harness !== 'claude_code') return 'not_claude_code';
  if (!capabilitiesOf(harness).supports_ultracode) return 'capability_missing';
  if (!model) return 'model_not_selected';
  const isEligible = CREDENTIAL_SOURCES.some((source) => source === credential_source);
  if (!isEligible) return 'source_not_eligible';
  const efforts = MODELS.find(({ name }) => name === model)?.reasoning_efforts;
  if (!efforts) return 'model_efforts_unknown';
  return efforts.includes('xhigh') ? undefined : 'no_xhigh';
}

function invalid(details: Record<string, string>): ServiceError {
  return new ServiceError('INVALID_ARGUMENT', undefined, details);
}
