import type { Language } from '../../operation.ts';
import { call, say, status, think, turn, type ScenarioEvent } from '../scenario.ts';
import { files, passages } from './passages.ts';
import type { Exchange } from './record.ts';

export interface LongSessionOptions {
  /** How many events the session has in the end; an even number. */
  length: number;
  /** The same seed gives the same session. */
  seed: number;
}

/** A user message, the turn's start and end, thinking, an answer, and a step or an error. */
const EVENTS_BESIDE_CALLS = 6;
const MAX_CALLS = 9;
const MIN_ANSWER_LENGTH = 1_000;
const MAX_ANSWER_LENGTH = 1_500;

/** Weeks of work on one project, about half of it in Chinese. */
export function* longSession({ length, seed }: LongSessionOptions): Generator<Exchange> {
  const random = createRandom(seed);
  let left = length;
  while (left > 0) {
    // The last turn takes what is left, which always makes room for a whole one.
    const isLast = left <= 2 * (EVENTS_BESIDE_CALLS + MAX_CALLS);
    const calls = isLast ? (left - EVENTS_BESIDE_CALLS) / 2 : 1 + random.below(MAX_CALLS);
    left -= EVENTS_BESIDE_CALLS + 2 * calls;
    yield exchange(random, random.below(2) === 0 ? 'zh' : 'en', calls);
  }
}

function exchange(random: Random, language: Language, callCount: number): Exchange {
  const { requests, thoughts, steps, errors } = passages[language];
  const work = Array.from({ length: callCount }, (_, index) => toolCall(random, `call${index}`));
  const hasFailed = random.below(15) === 0;
  return {
    text: random.fill(random.pick(requests)),
    language,
    afterMs: random.below(120) * 60_000,
    answer: turn(
      think(random.pick(thoughts), 800 + random.below(6_000)),
      ...work,
      ...(hasFailed
        ? [
            say(random.fill(random.pick(passages[language].blocks))),
            { type: 'error', payload: { code: 'upstream', message: random.pick(errors) } } as const,
            status({ status: 'run_failed' }),
          ]
        : [
            {
              type: 'step',
              payload: {
                step_id: 'work',
                title: random.pick(steps),
                status: 'completed',
                added: random.below(60),
                removed: random.below(30),
              },
            } as const,
            say(answerText(random, language)),
            status({ status: 'turn_completed', git_branch: 'main' }),
          ]),
    ),
  };
}

function toolCall(random: Random, id: string): ScenarioEvent[] {
  const path = random.pick(files);
  const step = { step_id: 'work' };
  switch (random.below(5)) {
    case 0:
      return call(id, 'Grep', { pattern: 'price' }, `${path}:${random.below(80)}: price`, step);
    case 1:
      return call(
        id,
        'Bash',
        { command: 'npm test' },
        `# pass ${random.below(90)}\n# fail 0`,
        step,
      );
    case 2:
      return call(
        id,
        'Edit',
        { file_path: path },
        '-  return total;\n+  return Math.round(total);',
        {
          ...step,
          path,
        },
      );
    default:
      return call(id, 'Read', { file_path: path }, 'export const price = 12800;\n'.repeat(8), {
        ...step,
        path,
      });
  }
}

function answerText(random: Random, language: Language): string {
  const blocks = random.shuffle(passages[language].blocks).map(random.fill);
  // Answers begin with a sentence, not with a table or a quotation.
  let text = blocks.find((block) => /^[^#|`>]/.test(block)) ?? '';
  for (const block of blocks) {
    if (text.length >= MIN_ANSWER_LENGTH) break;
    if (text.length + block.length < MAX_ANSWER_LENGTH && !text.startsWith(block)) {
      text += `\n\n${block}`;
    }
  }
  return text;
}

interface Random {
  /** A whole number from 0 to below the limit. */
  below: (limit: number) => number;
  pick: <Item>(items: readonly Item[]) => Item;
  shuffle: <Item>(items: readonly Item[]) => Item[];
  fill: (text: string) => string;
}

function createRandom(seed: number): Random {
  let state = seed;

  // A linear congruential generator; its high bits are good enough for sample texts.
  function below(limit: number): number {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  }

  function pick<Item>(items: readonly Item[]): Item {
    return items[below(items.length)]!;
  }

  return {
    below,
    pick,
    shuffle: (items) =>
      items
        .map((item) => ({ item, place: below(2 ** 16) }))
        .toSorted((a, b) => a.place - b.place)
        .map(({ item }) => item),
    fill: (text) => text.replaceAll('{file}', pick(files)).replaceAll('{n}', String(3 + below(60))),
  };
}
