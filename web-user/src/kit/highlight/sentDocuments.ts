import type { HighlightNotice } from './messages.ts';

const MAX_DOCUMENTS = 4;

export interface SentDocuments {
  /** The document's number in the worker, which keeps the document until it is released. */
  use: (lines: readonly string[]) => number;
  release: (lines: readonly string[]) => void;
}

/**
 * The documents that one worker holds. The same array means the same document, so its lines travel
 * once. The worker keeps the few that were used last, and all that are in use.
 */
export function createSentDocuments(tell: (notice: HighlightNotice) => void): SentDocuments {
  // In the order of their last use.
  const sent = new Map<readonly string[], { doc: number; users: number }>();
  let lastDoc = 0;

  function send(lines: readonly string[]) {
    lastDoc += 1;
    tell({ t: 'doc', doc: lastDoc, lines });
    return { doc: lastDoc, users: 0 };
  }

  function dropUnused(): void {
    for (const [lines, { doc, users }] of sent) {
      if (sent.size <= MAX_DOCUMENTS) return;
      if (users > 0) continue;
      sent.delete(lines);
      tell({ t: 'drop', doc });
    }
  }

  return {
    use(lines) {
      const document = sent.get(lines) ?? send(lines);
      document.users += 1;
      sent.delete(lines);
      sent.set(lines, document);
      dropUnused();
      return document.doc;
    },
    release(lines) {
      const document = sent.get(lines);
      if (document) document.users -= 1;
      dropUnused();
    },
  };
}
