import type { Data, Processor } from 'unified';
import type { MarkdownNode, MarkdownTree } from './trees.ts';

// A few kilobytes that nobody would write by hand can keep the parser busy for minutes, or grow into
// millions of elements. These limits lie far above what is written to be read.

/** How many of each mark a paragraph, heading or cell may have. The rest of them is text. */
const MAX_MARKS = { '*': 500, _: 500, '~': 500, '!': 200, '[': 1_000, ']': 1_000, '<': 200 };
/** Further characters behind which the parser keeps more than the words: ends of lines first. */
const OTHER_MARKS = [-5, -4, -3, ...Array.from('`&\\', (mark) => mark.charCodeAt(0))];
/** After an open bracket each word looks back for it, past all that was read. No further than this. */
const MAX_LOOK_BACK = 1_000;
/** Longer code stays plain: with an element for each word it would hold up the page for a second. */
const MAX_COLORED_CODE = 100_000;
/** Cells of a table whose rows are filled up to the width of its head. */
const MAX_FILLED_CELLS = 20_000;
/** A line within a hundred quotes, lists or footnotes, or indented as far. */
const DEEP_LINE =
  /^(?:[ \t]*(?:>|[*+-][ \t]|\d{1,9}[.)][ \t]|\[\^[^\]\s]+\]:)){100}|^[ \t]{200,}(?:[*+-][ \t]|\d{1,9}[.)][ \t]|\[\^)/m;
/** The line below a heading. For each of them the parser goes through all that it has read. */
const UNDERLINE = /\S[ \t]*\r?\n[ \t>]*(?:=+|-+)[ \t]*$/gm;
const MAX_UNDERLINES = 1_000;

type Syntax = NonNullable<Data['micromarkExtensions']>[number];
type Construct = Exclude<NonNullable<Syntax['text']>[string], undefined | unknown[]>;

/** Whether the parser would take too long for a text, or fail. */
export function isTooCostly(text: string): boolean {
  return DEEP_LINE.test(text) || (text.match(UNDERLINE)?.length ?? 0) > MAX_UNDERLINES;
}

/** A plugin for the parser, whose work grows with the square of these marks. */
export function limitMarks(this: Processor): void {
  const data = this.data();
  const text = Object.fromEntries([
    ...OTHER_MARKS.map((mark) => [mark, textBeyond(Infinity)]),
    ...Object.entries(MAX_MARKS).map(([mark, max]) => [mark.charCodeAt(0), textBeyond(max)]),
  ]);
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), { text }];
}

function textBeyond(max: number): Construct {
  const counts = new WeakMap<object, number>();
  return {
    name: 'surplusMark',
    tokenize(effects, ok, nok) {
      limitLookBack(this);
      const count = (counts.get(this) ?? 0) + 1;
      counts.set(this, count);
      // Leaves the mark to the constructs behind this one.
      if (count <= max) return nok;

      return (mark) => {
        effects.enter('data');
        effects.consume(mark);
        return (next) => {
          effects.exit('data');
          return ok(next);
        };
      };
    },
  };
}

/** Where the last look back ended for good, as a number of events. */
const lookBackEnds = new WeakMap<object, number>();

function limitLookBack(reader: ThisParameterType<Construct['tokenize']>): void {
  const count = reader.events.length;
  if (count - (lookBackEnds.get(reader) ?? 0) < MAX_LOOK_BACK) return;
  lookBackEnds.set(reader, count);
  // A word that comes to this token stops there.
  Object.assign(reader.events[count - 1]![1], { _gfmAutolinkLiteralWalkedInto: true });
}

/** Keeps large blocks from growing into more elements than a page can show at once. */
export function limitBlocks(node: MarkdownTree | MarkdownNode): void {
  if (node.type === 'code') {
    if (node.value.length > MAX_COLORED_CODE) node.lang = null;
  } else if (node.type === 'table') {
    const columns = node.align?.length ?? 0;
    // Without alignments, short rows stay short.
    if (columns * node.children.length > MAX_FILLED_CELLS) node.align = null;
  } else if ('children' in node) {
    node.children.forEach(limitBlocks);
  }
}
