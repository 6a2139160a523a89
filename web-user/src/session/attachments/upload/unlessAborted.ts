import { HttpAbortError } from '@qd/core/runtime.ts';

/** Waits for the work to end, and fails as cancelled if it was cancelled meanwhile. */
export async function unlessAborted<Result>(
  work: Result | Promise<Result>,
  signal: AbortSignal | undefined,
): Promise<Result> {
  try {
    const result = await work;
    if (!signal?.aborted) return result;
  } catch (error) {
    if (!signal?.aborted) throw error;
  }
  throw new HttpAbortError();
}
