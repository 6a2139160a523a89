export type SaveOutcome = 'saved' | 'superseded';

/**
 * Saves values one after the other. One that still waits when a newer one comes is never saved. A
 * failure reaches the caller of that value alone.
 */
export function createLatestWinsQueue<Value>(
  save: (value: Value) => Promise<unknown>,
): (value: Value) => Promise<SaveOutcome> {
  let last: Promise<unknown> = Promise.resolve();
  let newestTicket = 0;

  return (value) => {
    newestTicket += 1;
    const ticket = newestTicket;
    const saved = last.then(async (): Promise<SaveOutcome> => {
      if (ticket !== newestTicket) return 'superseded';
      await save(value);
      return 'saved';
    });
    last = saved.catch(() => undefined);
    return saved;
  };
}
