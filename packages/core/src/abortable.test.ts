import { expect, it, vi } from 'vitest';
import { abortable } from './abortable.ts';
import { HttpAbortError } from './runtime.ts';

it('lets go of the signal when the work is done', async () => {
  const { signal } = new AbortController();
  const add = vi.spyOn(signal, 'addEventListener');
  const remove = vi.spyOn(signal, 'removeEventListener');

  await expect(abortable(Promise.resolve(1), signal)).resolves.toBe(1);
  await expect(abortable(Promise.reject(new RangeError()), signal)).rejects.toThrow(RangeError);
  expect(add).toHaveBeenCalledTimes(2);
  expect(remove.mock.calls).toEqual(add.mock.calls);
});

it('fails at once when the signal is aborted already, whatever becomes of the work', async () => {
  const work = Promise.reject(new RangeError());
  await expect(abortable(work, AbortSignal.abort())).rejects.toBeInstanceOf(HttpAbortError);
});
