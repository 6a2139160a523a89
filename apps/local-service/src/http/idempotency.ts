/** What a call answered; kept over restarts, since clients send again after one. */
export interface StoredAnswer {
  answer?: unknown;
}

export interface IdempotencyOptions {
  answers: Map<string, StoredAnswer>;
  /** The oldest answers make room for new ones. */
  limit?: number;
}

/**
 * Runs each call once: whoever sends it again gets the first answer. A failure is not kept, since
 * clients try again under the same key.
 */
export function createIdempotency({ answers, limit = 2000 }: IdempotencyOptions) {
  const running = new Map<string, Promise<unknown>>();

  return async function runOnce(key: string, run: () => unknown): Promise<unknown> {
    // The first of several waiting calls may find that the one before it failed, and run itself.
    while (running.has(key)) await running.get(key)!.catch(() => undefined);
    const stored = answers.get(key);
    if (stored) return stored.answer;

    const attempt = Promise.resolve().then(run);
    running.set(key, attempt);
    try {
      const answer = await attempt;
      answers.set(key, { answer });
      if (answers.size > limit) answers.delete(answers.keys().next().value!);
      return answer;
    } finally {
      running.delete(key);
    }
  };
}
