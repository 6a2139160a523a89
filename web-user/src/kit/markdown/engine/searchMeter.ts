import type { Token, Tokenizer } from 'marked';

/** Marks whose rules look for their other end: emphasis, strikes and code spans. */
export type MarkKind = 'em' | 'del' | 'code';

const RULES = { em: 'emStrong', del: 'del', code: 'codespan' } as const;
const MARKS = { em: '*_', del: '~', code: '`' };
const KINDS = Object.keys(RULES) as MarkKind[];
type Rule = (source: string, masked: string, previous?: string) => Token | undefined;

const COST_PER_RUN = 6;
/** How much text a search passes over for one unit. */
const CHARACTERS_PER_UNIT = { em: 40, del: 8, code: 8 };
/** How much text inside a mark is read again for one unit. */
const INNER_CHARACTERS_PER_UNIT = 8;

/** Not to its end when it's long, since the parser stops at each mark of a run. */
const FIRST_RUN = /^([*_~`])\1{0,63}/;
const LETTER_OR_NUMBER = /[\p{L}\p{N}]/u;

/** A paragraph has spent its budget, most of it on these kinds. */
export class OverBudgetError extends Error {
  override name = 'OverBudgetError';
  readonly costlyKinds: readonly MarkKind[];

  constructor(costlyKinds: readonly MarkKind[]) {
    super('Too many marks without an end');
    this.costlyKinds = costlyKinds;
  }
}

export interface SearchMeterOptions {
  budget: number;
  /** Whether the rules search to the end of the paragraph, even where no end is possible. */
  searchesToEnd: boolean;
  /** Kinds that stay plain characters. */
  off: readonly MarkKind[];
}

/**
 * Charges for every mark that a tokenizer finds no end for, and for the text inside the others, which
 * is read once more at each level. Stops the tokenizer with an `OverBudgetError`. Returns the removal.
 */
export function meterSearches(
  tokenizer: Tokenizer,
  { budget, searchesToEnd, off }: SearchMeterOptions,
): () => void {
  const spent = { em: 0, del: 0, code: 0 };
  const runsOf = rememberRuns();

  function charge(kind: MarkKind, cost: number): void {
    spent[kind] += cost;
    const total = spent.em + spent.del + spent.code;
    if (total <= budget) return;
    throw new OverBudgetError(KINDS.filter((each) => spent[each] * 4 >= total));
  }

  function costOfSearch(kind: MarkKind, source: string, masked: string, previous = ''): number {
    const [run = '', mark = ''] = FIRST_RUN.exec(source) ?? [];
    const rest = source.length - run.length;
    if (kind === 'code') return rest / CHARACTERS_PER_UNIT.code;

    // These the rule gives up at a glance.
    if (source.charAt(run.length).trim() === '' || (kind === 'del' && run.length > 2)) return 0;
    if (mark === '_' && LETTER_OR_NUMBER.test(previous)) return 0;

    const start = masked.length - rest;
    const { starts, lastCloser } = runsOf(masked)[mark as '*' | '_' | '~'];
    const end = searchesToEnd ? masked.length : lastCloser;
    if (end < start) return 0;
    const runsAhead = starts.length - 1 - starts.findLastIndex((position) => position < start);
    return COST_PER_RUN * runsAhead + (end - start) / CHARACTERS_PER_UNIT[kind];
  }

  const { lexer } = tokenizer;
  const readInline = lexer.inlineTokens.bind(lexer);
  /** The kind whose inside is being read. */
  let outer: MarkKind | undefined;
  lexer.inlineTokens = (source, tokens) => {
    if (outer) charge(outer, source.length / INNER_CHARACTERS_PER_UNIT);
    return readInline(source, tokens);
  };

  const removals = KINDS.map((kind) => {
    const name = RULES[kind];
    const rule = tokenizer[name] as Rule;
    const metered: Rule = (...args) => {
      if (off.includes(kind)) return undefined;
      const before = outer;
      outer = kind;
      const token = rule.apply(tokenizer, args);
      outer = before;
      const isSearch = MARKS[kind].includes(args[0].charAt(0));
      if (!token && isSearch) charge(kind, costOfSearch(kind, ...args));
      return token;
    };
    Object.assign(tokenizer, { [name]: metered });
    return () => Object.assign(tokenizer, { [name]: rule });
  });
  return () => {
    // Its own method shows again.
    Reflect.deleteProperty(lexer, 'inlineTokens');
    removals.forEach((remove) => remove());
  };
}

/** Where the runs of a mark are in a text. */
interface Runs {
  starts: number[];
  /** The last one that could end something, since it doesn't follow a blank. */
  lastCloser: number;
}

/** Each text is looked through once: a paragraph, and those nested in it. */
function rememberRuns(): (text: string) => Record<'*' | '_' | '~', Runs> {
  const known = new Map<string, Record<'*' | '_' | '~', Runs>>();

  return (text) => {
    const before = known.get(text);
    if (before) return before;

    const runs = { '*': noRuns(), _: noRuns(), '~': noRuns() };
    for (const { 1: mark, index } of text.matchAll(/([*_~])\1*/g)) {
      const ofMark = runs[mark as keyof typeof runs];
      ofMark.starts.push(index);
      if (index > 0 && !' \t\n\r\f'.includes(text.charAt(index - 1))) ofMark.lastCloser = index;
    }
    known.set(text, runs);
    return runs;
  };
}

function noRuns(): Runs {
  return { starts: [], lastCloser: -1 };
}
