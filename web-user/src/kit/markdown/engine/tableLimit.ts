import type { MarkedExtension } from 'marked';

/** How many cells a table may have that nobody wrote. */
const MAX_ADDED_CELLS = 20_000;

/**
 * The parser fills every row up to the width of the head, so that a few kilobytes can grow into millions
 * of cells. Such a table stays text.
 */
export const tableLimit: NonNullable<MarkedExtension['tokenizer']> = {
  table(source) {
    const [table = '', head = ''] = this.rules.block.table.exec(source) ?? [];
    const written = table.split('|').length;
    const filled = head.split('|').length * table.split('\n').length;
    // False leaves the table to the parser.
    return filled - written > MAX_ADDED_CELLS ? undefined : false;
  },
};
