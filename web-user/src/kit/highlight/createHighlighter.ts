import { fnv1aHex } from '@qd/core/domain/agent-text/answerChunks.ts';
import { createLruCache } from '@qd/core/lruCache.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import { sharedScheduler } from '../page/sharedScheduler.ts';
import { MAX_CACHED_CODE, type HighlightLine } from './highlightLine.ts';
import type { HighlightWorker } from './liveWorker.ts';
import { startHighlightWorker } from './startHighlightWorker.ts';
import { createStrikes } from './strikes.ts';
import { createWorkerKeeper } from './workerKeeper.ts';

const MAX_ATTEMPTS = 3;

/**
 * Colours code in a worker, so that no grammar ever holds up the page. Plain text is always a valid
 * answer: callers show the code without colours while they wait, and when nothing comes.
 */
export interface Highlighter {
  /** What is known at once, for the first frame. */
  peekCode: (code: string, lang: string) => HighlightLine[] | undefined;
  /**
   * `key` names the caller, such as a component's id. A new request under the same key takes the
   * place of the older one. Null means plain text.
   */
  code: (key: string, code: string, lang: string) => Promise<HighlightLine[] | null>;
  /** The caller no longer wants its answer. */
  cancel: (key: string) => void;
  /**
   * One entry for each line from `start` to before `end`, null for plain text. The same array means
   * the same document: keep it, and ask for the range in view.
   */
  lines: (
    documentLines: readonly string[],
    lang: string,
    range: { start: number; end: number },
  ) => Promise<(HighlightLine | null)[]>;
  /** Ends the worker for good. Whoever waits gets plain text. */
  dispose: () => void;
}

export interface HighlighterOptions {
  /** Starts a worker. Nothing where the page has none. */
  worker?: () => HighlightWorker | undefined;
  /** How many results are at hand for `peekCode`. */
  cacheSize?: number;
  scheduler?: Pick<Scheduler, 'now' | 'setTimeout' | 'clearTimeout'>;
}

export function createHighlighter({
  worker: start = startHighlightWorker,
  cacheSize = 200,
  scheduler = sharedScheduler(),
}: HighlighterOptions = {}): Highlighter {
  const keeper = createWorkerKeeper({ start, scheduler });
  const cache = createLruCache<string, { code: string; lines: HighlightLine[] }>({
    maxEntries: cacheSize,
  });
  const codeStrikes = createStrikes();
  const documentStrikes = createStrikes();
  const latestIds = new Map<string, number>();
  const contentKeys = new WeakMap<readonly string[], string>();
  let lastId = 0;

  function nextId(): number {
    lastId += 1;
    return lastId;
  }

  function peekCode(code: string, lang: string): HighlightLine[] | undefined {
    const known = lang ? cache.get(codeKeyOf(code, lang)) : undefined;
    return known?.code === code ? known.lines : undefined;
  }

  async function highlightCode(key: string, code: string, lang: string) {
    const codeKey = codeKeyOf(code, lang);
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
      const worker = codeStrikes.isOut(codeKey) ? undefined : keeper.get();
      if (!worker) return null;

      const id = nextId();
      latestIds.set(key, id);
      const answer = await worker.ask({ t: 'code', id, key, lang, code }, () =>
        codeStrikes.add(codeKey),
      );
      const isStillWanted = latestIds.get(key) === id;
      if (isStillWanted) latestIds.delete(key);

      if (answer !== 'askAgain') {
        if (answer && code.length <= MAX_CACHED_CODE) cache.set(codeKey, { code, lines: answer });
        return answer;
      }
      if (!isStillWanted) return null;
    }
    return null;
  }

  async function highlightLines(
    documentLines: readonly string[],
    lang: string,
    { start, end }: { start: number; end: number },
  ) {
    const documentKey = `${lang.toLowerCase()}\0${contentKeyOf(documentLines)}`;
    for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
      const worker = documentStrikes.isOut(documentKey) ? undefined : keeper.get();
      if (!worker) return null;

      const doc = worker.documents.use(documentLines);
      const answer = await worker.ask({ t: 'lines', id: nextId(), doc, lang, start, end }, () =>
        documentStrikes.add(documentKey),
      );
      worker.documents.release(documentLines);
      if (answer !== 'askAgain') return answer;
    }
    return null;
  }

  /** Names a document by its content, so that strikes outlast the array. */
  function contentKeyOf(lines: readonly string[]): string {
    const known = contentKeys.get(lines);
    if (known !== undefined) return known;
    const key = keyOf(lines.join('\n'));
    contentKeys.set(lines, key);
    return key;
  }

  return {
    peekCode,
    async code(key, code, lang) {
      if (!lang) return null;
      return peekCode(code, lang) ?? highlightCode(key, code, lang);
    },
    cancel(key) {
      latestIds.delete(key);
      keeper.running()?.tell({ t: 'cancel', key });
    },
    async lines(documentLines, lang, range) {
      const count = Math.max(0, range.end - range.start);
      const answer = lang && count > 0 ? await highlightLines(documentLines, lang, range) : null;
      // The answer begins with the document's first line where the range begins before it.
      const skipped = Math.min(range.start, 0);
      return Array.from({ length: count }, (_, index) => answer?.[index + skipped] ?? null);
    },
    dispose: keeper.dispose,
  };
}

function codeKeyOf(code: string, lang: string): string {
  return `${lang.toLowerCase()}\0${keyOf(code)}`;
}

function keyOf(text: string): string {
  return `${text.length}:${fnv1aHex(text)}`;
}
