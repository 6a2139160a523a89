import { createLruCache } from '@qd/core/lruCache.ts';
import { MAX_CACHED_CODE, type HighlightLine } from '../highlightLine.ts';
import type {
  CodeRequest,
  FromHighlightWorker,
  LinesRequest,
  ToHighlightWorker,
} from '../messages.ts';
import { highlightDocumentLines, storeDocument, type StoredDocument } from './documentLines.ts';
import type { Grammar } from './grammar.ts';

const CACHE_SIZE = 200;

export interface HighlightJobsOptions {
  post: (message: FromHighlightWorker) => void;
  loadGrammar: (lang: string) => Promise<Grammar | undefined>;
  /** Lets the messages in that arrived meanwhile. */
  nextTask: () => Promise<void>;
}

/**
 * The worker's side: highlights one thing after the other, and takes note of everything else at once,
 * so that cancelled and replaced requests cost nothing. Returns the receiver of the page's messages.
 */
export function createHighlightJobs({ post, loadGrammar, nextTask }: HighlightJobsOptions) {
  const documents = new Map<number, StoredDocument>();
  const latestIds = new Map<string, number>();
  const cache = createLruCache<string, HighlightLine[]>({ maxEntries: CACHE_SIZE });
  let queue = Promise.resolve();

  async function run(request: CodeRequest | LinesRequest): Promise<void> {
    await nextTask();
    post({ t: 'start', id: request.id });
    let lines: HighlightLine[] | null = null;
    try {
      lines = await (request.t === 'code' ? highlightCode(request) : highlightLines(request));
    } catch (error) {
      console.warn('[qd-highlight] 高亮失败', request.lang, error);
    }
    if (request.t === 'code' && isLatest(request)) latestIds.delete(request.key);
    post({ t: 'res', id: request.id, lines });
  }

  async function highlightCode(request: CodeRequest): Promise<HighlightLine[] | null> {
    if (!isLatest(request)) return null;
    const { lang, code } = request;
    const cacheKey = `${lang}\0${code}`;
    const known = cache.get(cacheKey);
    if (known) return known;

    const grammar = await loadGrammar(lang);
    if (!grammar) return null;
    const { lines } = grammar(code);
    if (code.length <= MAX_CACHED_CODE) cache.set(cacheKey, lines);
    return lines;
  }

  async function highlightLines(request: LinesRequest): Promise<HighlightLine[] | null> {
    const document = documents.get(request.doc);
    const grammar = document && (await loadGrammar(request.lang));
    if (!grammar) return null;
    // A sign of life, so that the page can tell a long way from a pattern without an end.
    const onProgress = () => post({ t: 'start', id: request.id });
    return highlightDocumentLines({ ...request, document, grammar, onProgress });
  }

  function isLatest({ key, id }: CodeRequest): boolean {
    return latestIds.get(key) === id;
  }

  return function receive(message: ToHighlightWorker): void {
    switch (message.t) {
      case 'doc':
        documents.set(message.doc, storeDocument(message.lines));
        return;
      case 'drop':
        documents.delete(message.doc);
        return;
      case 'cancel':
        latestIds.delete(message.key);
        return;
      case 'code':
        latestIds.set(message.key, message.id);
        queue = queue.then(() => run(message));
        return;
      case 'lines':
        queue = queue.then(() => run(message));
    }
  };
}
