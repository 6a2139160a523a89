import { expect, it, vi } from 'vitest';
import type { HighlightLine } from '../highlightLine.ts';
import type { FromHighlightWorker, ToHighlightWorker } from '../messages.ts';
import { loadGrammar } from './grammar.ts';
import { createHighlightJobs } from './jobs.ts';

// Grammars take their time when they are first used.
vi.setConfig({ testTimeout: 20_000 });

function startJobs(load = loadGrammar) {
  const posted: FromHighlightWorker[] = [];
  const receive = createHighlightJobs({
    post: (message) => posted.push(message),
    loadGrammar: load,
    nextTask: () => new Promise((resolve) => setTimeout(resolve)),
  });
  async function answerOf(id: number): Promise<HighlightLine[] | null> {
    return vi.waitFor(() => {
      const answer = posted.find((message) => message.t === 'res' && message.id === id);
      if (answer?.t !== 'res') throw new Error(`No answer to ${id}`);
      return answer.lines;
    });
  }
  return { receive, posted, answerOf };
}

const code = (id: number, text: string, lang = 'ts', key = `key ${id}`): ToHighlightWorker => ({
  t: 'code',
  id,
  key,
  lang,
  code: text,
});

it('gives the colours of both themes and leaves ordinary text plain', async () => {
  const { receive, answerOf } = startJobs();
  receive(code(1, '// hi\n\nlet 名 = f;', 'TS'));
  receive(code(2, '*a* **b** <u>', 'md'));
  expect(await answerOf(1)).toEqual([
    [['// hi', '#6A737D', '#6A737D']],
    [],
    [['let', '#D73A49', '#F97583'], [' 名 '], ['=', '#D73A49', '#F97583'], [' f;']],
  ]);
  expect((await answerOf(2))?.[0]?.filter((token) => token.length === 4)).toEqual([
    ['*a*', undefined, undefined, 1],
    ['**b**', undefined, undefined, 2],
  ]);
});

it('gives the same colours on a slow computer', async () => {
  let now = 0;
  vi.spyOn(Date, 'now').mockImplementation(() => (now += 1_000));
  const { lines } = (await loadGrammar('ts'))?.('/* a */ // hi\nlet x') ?? {};
  expect(lines?.[1]).toEqual([['let', '#D73A49', '#F97583'], [' x']]);
});

it('leaves unknown languages and very long lines plain', async () => {
  const { receive, answerOf } = startJobs();
  const long = `let x = "${'x'.repeat(500)}"`;
  receive(code(1, 'let x', 'constructor'));
  receive(code(2, `${long}\nlet`));
  expect(await answerOf(1)).toBeNull();
  expect(await answerOf(2)).toEqual([[[long]], [['let', '#D73A49', '#F97583']]]);
});

it('works on one request at a time, and not on those that were cancelled or replaced', async () => {
  const highlighted: string[] = [];
  const { receive, posted, answerOf } = startJobs(async () => (text) => {
    highlighted.push(text);
    // What the page sends while the worker is busy waits for its next task.
    if (text === 'first') setTimeout(() => receive({ t: 'cancel', key: 'key 2' }));
    return { lines: [[[text]]], endState: undefined };
  });
  receive(code(1, 'first'));
  receive(code(2, 'cancelled'));
  receive(code(3, 'replaced', 'ts', 'same'));
  receive(code(4, 'newer', 'ts', 'same'));

  expect(await answerOf(4)).toEqual([[['newer']]]);
  expect(highlighted).toEqual(['first', 'newer']);
  expect(posted.map(({ t, id }) => `${t} ${id}`)).toEqual(
    [1, 2, 3, 4].flatMap((id) => [`start ${id}`, `res ${id}`]),
  );
});

it('answers plain text after a failure, and goes on', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const load = vi.fn(loadGrammar).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  const { receive, answerOf } = startJobs(load);
  receive(code(1, 'let x'));
  receive(code(2, 'let x'));
  expect(await answerOf(1)).toBeNull();
  expect(await answerOf(2)).not.toBeNull();
  expect(warn).toHaveBeenCalledOnce();
});

it('highlights any part of a document as the whole, in any order and language', async () => {
  // Every range lies in a comment or behind one, which only the lines before it can tell.
  const lines = Array.from({ length: 350 }, (_, index) =>
    index % 60 === 0 ? '/* open' : index % 60 === 40 ? 'close */ let x' : `let x${index} = 'a'`,
  );
  const { receive, answerOf } = startJobs();
  receive({ t: 'doc', doc: 1, lines });
  let id = 0;
  for (const lang of ['ts', 'css', 'ts']) {
    id += 1;
    receive(code(id, lines.join('\n'), lang));
    const whole = await answerOf(id);
    for (const [start, end] of [
      [320, 400],
      [95, 105],
      [100, 200],
      [0, 1],
      [0, 350],
      [350, 360],
    ] as const) {
      id += 1;
      receive({ t: 'lines', id, doc: 1, lang, start, end });
      expect(await answerOf(id), `${lang} ${start}-${end}`).toEqual(whole?.slice(start, end));
    }
  }

  receive({ t: 'drop', doc: 1 });
  receive({ t: 'lines', id: 99, doc: 1, lang: 'ts', start: 0, end: 1 });
  expect(await answerOf(99)).toBeNull();
});
