import { randomUUID } from 'node:crypto';
import type { Model } from '@qd/contracts/models.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { Agent } from '../agent/agent.ts';
import type { ModelRef, StatusPayload } from '../agent/events.ts';
import { lastUserMessage } from '../agent/history.ts';
import { languageOf } from '../agent/chooseScenario.ts';
import { requireChoice } from '../modelChoices.ts';
import {
  ServiceError,
  sessionOf,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { readFlag, readText, requireText } from '../params.ts';

/** A chat that fills more of the new model's window is made shorter first. */
const COMPACT_SHARE = 0.8;
/** What a chat's summary takes of its length. */
const SUMMARY_SHARE = 0.1;

/** The pauses that another model source ends. */
const SOURCE_PAUSES: ReadonlySet<string> = new Set([
  'quota_exhausted',
  'subscription_inactive',
  'subscription_account_removed',
]);

const CONTINUE = { zh: '继续刚才没有完成的任务', en: 'Continue the task that was interrupted' };

/** A session's model and its source, changed within the chat. */
export const modelSwitchHandlers = (agent: Agent) =>
  ({
    'session.PreviewSwitchModel'(params, context) {
      const { session } = sessionOf(params, context);
      return previewOf(session, params, context);
    },

    'session.SwitchModel'(params, context) {
      const log = sessionOf(params, context);
      if (agent.isBusy(log)) {
        throw new ServiceError('CONFLICT', undefined, { reason: 'turn_in_progress' });
      }
      const { session } = log;
      const { compact_needed, effective_effort, used_tokens } = previewOf(session, params, context);
      if (compact_needed && !readFlag(params, 'confirm_compact')) {
        throw new ServiceError('CONFLICT', undefined, { reason: 'compact_needed' });
      }

      const target = {
        model: requireText(params, 'model'),
        credential_source: requireText(params, 'credential_source'),
        subscription_provider: readText(params, 'subscription_provider'),
        source_ref: refOf(params),
      };
      log.append('status', {
        status: 'model_switched',
        model_switch: {
          reason: 'user',
          from: modelRef(session),
          to: modelRef(target),
          compacted: compact_needed,
          // There was no need to, so nobody has to hear of it.
          ...(!compact_needed && { compact_result: 'skipped' }),
        },
      } satisfies StatusPayload);

      const isResumed =
        readFlag(params, 'resume_paused') === true &&
        session.state === 'paused' &&
        SOURCE_PAUSES.has(session.pause_reason ?? '');
      log.update({
        ...target,
        reasoning_effort: effective_effort,
        source_fallback: undefined,
        ...(compact_needed && { context_tokens: Math.round(used_tokens * SUMMARY_SHARE) }),
        ...(isResumed && { state: 'idle', pause_reason: undefined, pause_detail: undefined }),
      });
      if (!isResumed) return;
      const text = CONTINUE[languageOf(lastUserMessage(log.events) ?? { text: '' })];
      agent.send(log, { clientMsgId: `qd_auto_resume_${randomUUID()}`, text });
    },
  }) satisfies OperationHandlers;

/** What a switch would do. Fails for a source or model that can't be used. */
function previewOf(session: Session, params: Params, context: CallContext) {
  const model = requireChoice(context, {
    harness: session.harness ?? 'claude_code',
    model: requireText(params, 'model'),
    source: requireText(params, 'credential_source'),
    provider: readText(params, 'subscription_provider'),
    ref: refOf(params),
  });
  const used_tokens = session.context_tokens ?? 0;
  const target_context_window = model?.context_window;
  return {
    compact_needed:
      target_context_window !== undefined && used_tokens > target_context_window * COMPACT_SHARE,
    effective_effort: effortFor(model, [
      readText(params, 'reasoning_effort'),
      session.reasoning_effort,
      model?.default_effort,
    ]),
    used_tokens,
    target_context_window,
  };
}

/** The first wish that the model can fulfil, else the middle of what it offers. */
function effortFor(
  { reasoning_efforts: efforts = [] }: Partial<Model> = {},
  wishes: readonly (string | undefined)[],
): string | undefined {
  const fulfilled = wishes.find((wish) => wish !== undefined && efforts.includes(wish));
  return fulfilled ?? efforts[Math.floor((efforts.length - 1) / 2)];
}

/** The subscription account or the key that a call names. */
export function refOf(params: Params): string | undefined {
  return readText(params, 'subscription_account_id') ?? readText(params, 'byok_key_id');
}

function modelRef({ model = '', credential_source, source_ref }: Partial<Session>): ModelRef {
  const src = (credential_source ?? 'gateway_issued') as ModelRef['src'];
  return { model, src, ...(source_ref && { gid: source_ref }) };
}
