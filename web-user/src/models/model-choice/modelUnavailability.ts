import type { Model } from '@qd/contracts/models.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

export interface ModelUnavailability {
  /** Beside the model's name. */
  short: TextPair;
  long: TextPair;
}

const longTexts = withBrand({
  withoutResponses: {
    zh: '{brand} 网关暂不支持这个模型的 Responses 接口，当前 Agent 无法使用；可换用其他模型，或改用自带 Key',
    en: 'The {brand} gateway doesn’t support the Responses API for this model yet, so this agent can’t use it. Pick another model or use your own key',
  },
  other: {
    zh: '当前来源下暂不能使用这个模型',
    en: 'This model isn’t available with the current source',
  },
});

const CAUSES: Readonly<Record<string, ModelUnavailability>> = {
  gateway_responses_unsupported: {
    short: { zh: '不支持 Responses', en: 'No Responses API' },
    long: longTexts.withoutResponses,
  },
};

const OTHER_CAUSE: ModelUnavailability = {
  short: { zh: '不可用', en: 'Unavailable' },
  long: longTexts.other,
};

/**
 * Why a model of a source can't be picked; null when it can. One that only lacks the paid plan can:
 * the user is offered the plan when the task is sent.
 */
export function modelUnavailability({
  choice_available,
  choice_unavailable_cause: cause,
}: Model): ModelUnavailability | null {
  if (choice_available !== false || cause === 'plan_required') return null;
  return lookUp(CAUSES, cause) ?? OTHER_CAUSE;
}
