import type { EffortLevel } from '@qd/contracts/common.ts';
import { CREDENTIAL_SOURCES } from '@qd/contracts/models.ts';
import type {
  CredentialFields,
  PreviewSwitchRequest,
  SwitchModelRequest,
} from '@qd/contracts/modelSwitch.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { ModelChoice, SourcePick } from './choice.ts';
import { isQuotaPaused } from './pausedSource.ts';
import { subscriptionAccountId } from './sourceNames.ts';

/** What a session is to run with from now on. */
export interface SwitchChoice extends ModelChoice {
  model: string;
  effort?: EffortLevel;
}

export interface SwitchOptions {
  /** The session's source as the pickers show it, for a session that doesn't name its own. */
  shownPick?: SourcePick;
}

/** What the choice leaves open stays as the session has it, unless that belongs to another source. */
export function switchCredentialFields(
  choice: ModelChoice,
  session: Session,
  { shownPick }: SwitchOptions = {},
): CredentialFields {
  const current = sessionPick(session) ?? shownPick;
  const source = choice.source ?? current?.source ?? 'gateway_issued';
  const kept = source === current?.source ? current : undefined;
  const provider = choice.provider ?? kept?.provider;
  // An account is good at its own provider alone.
  const ref = choice.ref ?? (provider === kept?.provider ? kept?.ref : undefined);

  switch (source) {
    case 'user_subscription':
      return {
        credential_source: source,
        ...(provider && { subscription_provider: provider }),
        ...(ref && { subscription_account_id: subscriptionAccountId(ref) }),
      };
    case 'user_api_key':
      return { credential_source: source, ...(ref && { byok_key_id: ref }) };
    case 'gateway_issued':
      return { credential_source: source };
    default:
      return source satisfies never;
  }
}

/** The source that a session says it runs on. */
export function sessionPick(session: Session): SourcePick | undefined {
  const { credential_source, subscription_provider: provider, source_ref: ref } = session;
  const source = CREDENTIAL_SOURCES.find((known) => known === credential_source);
  return source && { source, ...(provider && { provider }), ...(ref && { ref }) };
}

export function previewSwitchRequest(
  session: Session,
  choice: SwitchChoice,
  options?: SwitchOptions,
): PreviewSwitchRequest {
  return {
    session_id: session.session_id,
    model: choice.model,
    ...switchCredentialFields(choice, session, options),
    ...(choice.effort && { reasoning_effort: choice.effort }),
  };
}

/** Lets the service shorten the chat unless `compact` says that there is no need. */
export function switchModelRequest(
  session: Session,
  choice: SwitchChoice,
  { compact = true, ...options }: SwitchOptions & { compact?: boolean } = {},
): SwitchModelRequest {
  return {
    ...previewSwitchRequest(session, choice, options),
    confirm_compact: compact,
    ...(isQuotaPaused(session) && { resume_paused: true }),
  };
}
