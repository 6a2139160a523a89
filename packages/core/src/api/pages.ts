/** Where the answer of a list says how it goes on: in one of two places. */
interface Page {
  next_cursor?: string;
  page?: { next_cursor?: string };
}

export interface ReadPagesOptions {
  /** The cursor of the first page. The list's own beginning by default. */
  from?: string;
  /** All by default. */
  maxPages?: number;
}

/**
 * The answers of a list, page by page. It always ends, also when the service leads back to a page
 * that has been read: then the last answer still names a next one.
 */
export async function* readPages<Answer extends Page>(
  load: (cursor: string | undefined) => Answer | Promise<Answer>,
  { from, maxPages = Infinity }: ReadPagesOptions = {},
): AsyncGenerator<Answer, void> {
  const read = new Set<string | undefined>();
  let cursor = from;
  while (read.size < maxPages && !read.has(cursor)) {
    read.add(cursor);
    const answer = await load(cursor);
    yield answer;
    cursor = nextCursor(answer);
    if (!cursor) return;
  }
}

/** Undefined or empty after the last page. */
export function nextCursor({ next_cursor, page }: Page): string | undefined {
  return page?.next_cursor ?? next_cursor;
}
