/*
 * Plays the host for a running helper over its input and output, one JSON object a line. Requests
 * get rising ids, and the reader of the output settles the promise that waits under the same id.
 * Lines without a numeric id are kept as events, which tests then wait for. The helper is
 * initialised before the caller gets anything to work with.
 */
import { createInterface } from 'node:readline';
import path from 'node:path';
import { vi } from 'vitest';

interface HelperEvent {
  event: string;
  data: Record<string, unknown>;
}

export interface HostSideOptions {
  input: NodeJS.WritableStream;
  output: NodeJS.ReadableStream;
  home: string;
  url?: string;
  /** The app's name for this computer. */
  deviceId?: string;
}

export type HostSide = Awaited<ReturnType<typeof startHostSide>>;

/** Talks to the program as the host does, and tells it first what the host tells. */
export async function startHostSide(options: HostSideOptions) {
  const { input, output, home, url = 'http://127.0.0.1:9', deviceId = 'client_1' } = options;
  const events: HelperEvent[] = [];
  const waiting = new Map<number, PromiseWithResolvers<unknown>>();
  let lastId = 0;
  createInterface(output).on('line', (line) => {
    const { id, result, error, ...event } = JSON.parse(line) as Record<string, unknown>;
    // An error rejects with the plain object from the line, so tests match its `code` and not a
    // class.
    if (typeof id !== 'number') events.push(event as unknown as HelperEvent);
    else if (error) waiting.get(id)?.reject(error as Error);
    else waiting.get(id)?.resolve(result);
  });

  function request<Result = unknown>(method: string, params?: object): Promise<Result> {
    lastId += 1;
    const answer = Promise.withResolvers<unknown>();
    // Stored before the line is written, so that even the quickest answer finds its promise.
    waiting.set(lastId, answer);
    input.write(`${JSON.stringify({ id: lastId, method, params })}\n`);
    return answer.promise as Promise<Result>;
  }

  await request('helper.init', {
    data_dir: path.join(home, '.app/helper'),
    client_device_id: deviceId,
    device_name: 'Desk',
    client_version: 'desktop/0.1.0',
    platform: 'linux',
    kelvane_base: url,
  });

  // Looks through past events too, so one that came before the call is found at once. Of several
  // that match, the latest wins.
  const event = (name: string, data: object = {}) =>
    vi.waitUntil(() => events.findLast((it) => it.event === name && hasAll(it.data, data)));
  return {
    events,
    request,
    signIn: (user_id = 'u_1', access_token = 'token') =>
      request('auth.set', { access_token, user_id, expires_at: Date.now() + 3_600_000 }),
    event,
    /** Until the link of a session is in this state. */
    link: (session_id: string, state: string) => event('local_exec.event', { session_id, state }),
  };
}

/**
 * Compares with `===`, so this suits plain values but not nested objects.
 */
function hasAll(data: Record<string, unknown>, wanted: object): boolean {
  return Object.entries(wanted).every(([name, value]) => data[name] === value);
}
