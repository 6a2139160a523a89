import type { CredentialSource, Model } from '@qd/contracts/models.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { sessionViewTexts, ultracodeReasonTexts } from '#app/sessions/index.ts';
import type { LoadedCapabilities } from '../agent-capabilities/index.ts';

// Ultracode splits a task into subtasks that run in parallel. Not everything can do that.

/** Those that the service may name besides are shown by one general text. */
export type UltracodeUnavailableCause =
  | 'not_claude_code'
  | 'capability_missing'
  | 'source_not_eligible'
  | 'model_not_selected'
  | 'model_efforts_unknown'
  | 'no_xhigh'
  | (string & {});

const ULTRACODE_SOURCES: ReadonlySet<string> = new Set<CredentialSource>([
  'user_subscription',
  'gateway_issued',
  'user_api_key',
]);

export const ultracodeTexts = {
  notReady: {
    zh: '云主机就绪后才能开启 Ultracode',
    en: 'Ultracode can be turned on once your cloud server is ready',
  },
  tip: {
    zh: '把任务拆成多个子任务并行完成',
    en: 'Splits the task into subtasks and runs them in parallel',
  },
  planCost: { zh: '会更快用完 {plan} 套餐的用量额度', en: 'Uses your {plan} limits faster' },
  subscription: { zh: '订阅', en: 'subscription' },
  tokenCost: {
    zh: '按实际 token 计费，用量会明显增加',
    en: 'Billed per token; usage goes up noticeably',
  },
} satisfies Record<string, TextPair>;

type UltracodeCapabilities = Partial<Pick<LoadedCapabilities, 'supports_ultracode' | 'reported'>>;

export interface UltracodeChoice {
  harness: string;
  capabilities: UltracodeCapabilities;
  source?: string;
  /** The record of the picked model. */
  model?: Model;
}

/** Why Ultracode can't be turned on; null when it can. */
export function ultracodeBlock(choice: UltracodeChoice): UltracodeUnavailableCause | null {
  const { harness, capabilities, model } = choice;
  if (harness !== 'claude_code') return 'not_claude_code';
  if (!capabilities.supports_ultracode) return 'capability_missing';
  if (!model) return 'model_not_selected';

  // The service knows best, where it tells.
  if (model.ultracode_available === true) return null;
  const cause = sourceOrEffortBlock(choice.source, model);
  if (model.ultracode_available === undefined) return cause;
  return model.ultracode_unavailable_cause || (cause ?? 'source_not_eligible');
}

function sourceOrEffortBlock(
  source: string | undefined,
  { reasoning_efforts: efforts = [] }: Model,
): UltracodeUnavailableCause | null {
  if (!source || !ULTRACODE_SOURCES.has(source)) return 'source_not_eligible';
  if (efforts.length === 0) return 'model_efforts_unknown';
  return efforts.includes('xhigh') ? null : 'no_xhigh';
}

export function ultracodeBlockText(
  cause: UltracodeUnavailableCause | null,
  { reported }: UltracodeCapabilities,
): TextPair | undefined {
  if (cause === null) return undefined;
  if (cause === 'capability_missing' && reported === false) return ultracodeTexts.notReady;
  return lookUp(ultracodeReasonTexts, cause) ?? sessionViewTexts.ucUnsupported;
}

function ultracodeCostText(source: string | undefined): TextPair {
  if (source !== 'user_subscription') return ultracodeTexts.tokenCost;
  return formatPair(ultracodeTexts.planCost, { plan: ultracodeTexts.subscription });
}

/** What the Ultracode switch shows. */
export interface UltracodeSwitchState {
  on: boolean;
  onChange: (on: boolean) => void;
  cost: TextPair;
  /** Why it can't be used. */
  blocked?: TextPair;
}

export interface UltracodeSwitchOptions extends Pick<UltracodeSwitchState, 'on'> {
  onChange?: UltracodeSwitchState['onChange'];
  cause: UltracodeUnavailableCause | null;
  capabilities: Partial<LoadedCapabilities>;
  source?: string;
}

/** No switch where nobody listens to it, nor before it is known what the agent can do. */
export function ultracodeSwitchState(
  options: UltracodeSwitchOptions,
): UltracodeSwitchState | undefined {
  const { cause, capabilities, source, on, onChange } = options;
  if (!onChange || capabilities.loading) return undefined;
  const blocked = ultracodeBlockText(cause, capabilities);
  return { on, onChange, cost: ultracodeCostText(source), ...(blocked && { blocked }) };
}
