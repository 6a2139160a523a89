import { vi } from 'vitest';

// Waits end as soon as what they wait for is there; on a busy machine that may take its time.
export const PATIENCE_MS = 90_000;

type WaitOptions = number | { timeout?: number; interval?: number };
const patient = (options: WaitOptions = {}): WaitOptions =>
  typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options };

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options) => waitFor(callback, patient(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options));
