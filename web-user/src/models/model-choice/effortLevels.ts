import { EFFORT_LEVELS, type EffortLevel } from '@qd/contracts/common.ts';
import type { Model } from '@qd/contracts/models.ts';
import type { TextPair } from '@qd/core/text.ts';

// How long a model thinks. The one table of these words: pickers, sessions, subagents and schedules
// all read it.

export const effortLevels: Readonly<Record<EffortLevel, { label: TextPair; hint: TextPair }>> = {
  minimal: {
    label: { zh: '极低', en: 'Minimal' },
    hint: {
      zh: '思考最少、响应最快，适合小改动',
      en: 'Least thinking, fastest replies — for small edits',
    },
  },
  low: {
    label: { zh: '低', en: 'Low' },
    hint: {
      zh: '少量思考，适合简单直接的修改',
      en: 'A little thinking — for simple, direct changes',
    },
  },
  medium: {
    label: { zh: '中', en: 'Medium' },
    hint: {
      zh: '速度与质量均衡，适合大多数任务',
      en: 'Balanced speed and quality for most tasks',
    },
  },
  high: {
    label: { zh: '高', en: 'High' },
    hint: { zh: '更深入地思考，适合复杂的修改', en: 'Thinks harder — for complex changes' },
  },
  xhigh: {
    label: { zh: '超高', en: 'Extra high' },
    hint: {
      zh: '长时间推理，适合跨文件重构和疑难问题',
      en: 'Long reasoning for refactors and tricky bugs',
    },
  },
  max: {
    label: { zh: '极限', en: 'Max' },
    hint: {
      zh: '尽最大努力，耗时和用量明显更高',
      en: 'Maximum effort; noticeably slower and costlier',
    },
  },
  ultra: {
    label: { zh: 'Ultra', en: 'Ultra' },
    hint: {
      zh: '子智能体并行协作，最强推理，用量消耗更快',
      en: 'Parallel subagents for the strongest reasoning; uses limits faster',
    },
  },
};

export const effortTexts = {
  clXhigh: { zh: '超高', en: 'Extra' },
  effLight: { zh: '轻量', en: 'Light' },
  /** Over the list, in both languages. */
  listTitle: { zh: 'Effort', en: 'Effort' },
  effortWord: { zh: '智力', en: 'Effort' },
  effortAria: { zh: '{title}：{label}', en: '{title}: {label}' },
  effListHead: {
    zh: 'Effort 越高，回答越周全，但耗时更长、更快用完额度。',
    en: 'Higher effort means more thorough responses, but takes longer and uses your limits faster.',
  },
  effMaxTip: {
    zh: '可能消耗大量 token，导致响应时间很长，并可能触及 token 上限。仅在最难的任务上谨慎使用。',
    en: 'May use excessive tokens resulting in long response times and may hit token limits. Use sparingly for the hardest tasks.',
  },
} satisfies Record<string, TextPair>;

/** `claude` chooses from a list, `codex` on a slider. */
export type EffortStyle = 'claude' | 'codex';

export function isEffortLevel(value: unknown): value is EffortLevel {
  return (EFFORT_LEVELS as readonly unknown[]).includes(value);
}

type EffortModel = Pick<Model, 'reasoning_efforts' | 'default_effort'> | undefined;

/** The levels that a model offers, in its own order. */
export function modelEfforts(model: EffortModel): EffortLevel[] {
  return [...new Set(model?.reasoning_efforts)].filter(isEffortLevel);
}

/** The model's own default, else the middle of its levels, the lower one of two. */
export function defaultEffort(model: EffortModel): EffortLevel | undefined {
  const efforts = modelEfforts(model);
  const own = efforts.find((effort) => effort === model?.default_effort);
  return own ?? efforts[Math.floor((efforts.length - 1) / 2)];
}

/** The level, if the model offers it. */
export function validEffort(
  effort: EffortLevel | undefined,
  model: EffortModel,
): EffortLevel | undefined {
  return effort && modelEfforts(model).includes(effort) ? effort : undefined;
}

/** Who made a model, as far as its name tells. */
function modelFamily(model: string | undefined): 'claude' | 'gpt' | undefined {
  const name = model?.split('/').at(-1)?.toLowerCase() ?? '';
  if (name.startsWith('claude-')) return 'claude';
  return /^(gpt-|codex|o\d)/.test(name) ? 'gpt' : undefined;
}

export function effortStyle(model: string | undefined, harness: string): EffortStyle {
  switch (modelFamily(model)) {
    case 'claude':
      return 'claude';
    case 'gpt':
      return 'codex';
    default:
      return harness === 'claude_code' ? 'claude' : 'codex';
  }
}

/** The levels that a style shows. Only one agent has `ultra`, and it stands last. */
export function effortsForStyle(
  efforts: readonly EffortLevel[],
  style: EffortStyle,
  harness: string,
): EffortLevel[] {
  if (style === 'claude') return efforts.filter((effort) => effort !== 'ultra');
  const usual = efforts.filter((effort) => effort !== 'max' && effort !== 'ultra');
  return efforts.includes('ultra') && harness === 'codex' ? [...usual, 'ultra'] : usual;
}

/** There is something to choose, and the style has a place for it. */
export function hasEffortChoice(
  efforts: readonly EffortLevel[],
  style: EffortStyle,
  harness: string,
): boolean {
  return efforts.length > 1 && effortsForStyle(efforts, style, harness).length > 0;
}

export function effortLabel(
  effort: EffortLevel,
  style: EffortStyle,
  model: string | undefined,
): TextPair {
  if (style === 'claude' && effort === 'xhigh') return effortTexts.clXhigh;
  const isLight = style === 'codex' && effort === 'low' && modelFamily(model) === 'gpt';
  return isLight ? effortTexts.effLight : effortLevels[effort].label;
}

export function effortControlTitle(style: EffortStyle): TextPair {
  return style === 'claude' ? effortTexts.listTitle : effortTexts.effortWord;
}
