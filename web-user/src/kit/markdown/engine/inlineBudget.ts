import type { Lexer, Token } from 'marked';
import { meterSearches, OverBudgetError, type MarkKind } from './searchMeter.ts';

// A mark that opens emphasis, a strike or a code span makes the parser look for its end in the rest of
// the paragraph. A line of thousands of marks that nothing closes costs it seconds. So each search in
// vain is charged to the paragraph, as is what marks within marks make it read again, and one that spends too much is read again with less:
//
//   everything ──over budget──→ without the costly kinds ──over budget──→ plain text

type Plan = readonly MarkKind[] | 'plain';

const MIN_BUDGET = 20_000;
const BUDGET_PER_CHARACTER = 4;
const MARK = /[*_~`]/;
/** Beyond this a paragraph isn't prose but data, and shown as it is. */
const MAX_PARAGRAPH_LENGTH = 50_000;

export interface InlineBudgetOptions {
  /** The rules for Chinese text search to the end, the others only where an end is possible. */
  isCjk: boolean;
  /**
   * Whether to start with what was learnt from paragraphs that begin alike. Not for results that are
   * kept, which would then depend on what was read before.
   */
  usesPlans: boolean;
}

/** Reads a paragraph, heading or table cell into its tokens, for a bounded amount of work. */
export function lexWithinBudget(
  lexer: Lexer,
  source: string,
  tokens: Token[],
  { isCjk, usesPlans }: InlineBudgetOptions,
): void {
  if (source.length > MAX_PARAGRAPH_LENGTH) {
    pushText(source, tokens);
    return;
  }
  if (!MARK.test(source)) {
    lexer.inlineTokens(source, tokens);
    return;
  }

  let plan: Plan = (usesPlans && planFor(source)) || [];
  while (plan !== 'plain') {
    const costlyKinds = lexWithout(plan, lexer, source, tokens, isCjk);
    if (!costlyKinds) return;
    plan = plan.length > 0 ? 'plain' : costlyKinds;
    storePlan(source, plan);
  }
  pushText(source, tokens);
}

/** Gives the costly kinds when it had to stop. Then nothing is left of the attempt. */
function lexWithout(
  off: readonly MarkKind[],
  lexer: Lexer,
  source: string,
  tokens: Token[],
  isCjk: boolean,
): readonly MarkKind[] | undefined {
  const tokenCount = tokens.length;
  const state = { ...lexer.state };
  const budget = Math.max(MIN_BUDGET, BUDGET_PER_CHARACTER * source.length);
  const removeMeter = meterSearches(lexer.tokenizer, { budget, searchesToEnd: isCjk, off });
  try {
    lexer.inlineTokens(source, tokens);
    return undefined;
  } catch (error) {
    if (!(error instanceof OverBudgetError)) throw error;
    tokens.length = tokenCount;
    Object.assign(lexer.state, state);
    return error.costlyKinds;
  } finally {
    removeMeter();
  }
}

function pushText(source: string, tokens: Token[]): void {
  tokens.push({ type: 'text', raw: source, text: source, escaped: false });
}

const PLAN_KEY_LENGTH = 256;
const MAX_PLANS = 64;

/**
 * How to read a paragraph that was once too costly, by its beginning. While it grows in a streaming
 * answer, it isn't tried in full again at every step.
 */
const plans = new Map<string, { minLength: number; plan: Plan }>();

function planFor(source: string): Plan | undefined {
  const known = plans.get(source.slice(0, PLAN_KEY_LENGTH));
  return known && source.length >= known.minLength ? known.plan : undefined;
}

function storePlan(source: string, plan: Plan): void {
  const key = source.slice(0, PLAN_KEY_LENGTH);
  const known = plans.get(key);
  plans.delete(key);
  plans.set(key, {
    minLength: Math.min(known?.minLength ?? Infinity, source.length),
    plan: known?.plan === 'plain' ? 'plain' : plan,
  });

  const [oldest] = plans.keys();
  if (plans.size > MAX_PLANS && oldest !== undefined) plans.delete(oldest);
}
