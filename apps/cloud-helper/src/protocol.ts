import { isRecord, parseJson } from '@qd/core/json.ts';
import { failureOf, HelperFailure } from './failure.ts';

/**
 * What the host and this program say to each other: JSON, one value a line, over standard input and
 * output. Requests overlap, and their ids match the answers.
 */
export interface LineServerOptions {
  input: NodeJS.ReadableStream;
  write: (line: string) => void;
  call: (method: string, params: Params) => Promise<unknown>;
}

/** Left out by requests that have none. */
export type Params = Readonly<Record<string, unknown>> | undefined;
export type Methods = Readonly<Record<string, (params: Params) => unknown>>;
export type Emit = (event: string, data: object) => void;

export function serveLines({ input, write, call }: LineServerOptions): void {
  // Not `readline`, which also breaks lines at signs that JSON leaves as they are.
  let rest = '';
  input.setEncoding('utf8');
  input.on('data', (text: string) => {
    const lines = (rest + text).split('\n');
    rest = lines.pop() ?? '';
    for (const line of lines) void answer(parseJson(line));
  });

  async function answer(request: unknown): Promise<void> {
    if (!isRecord(request) || typeof request.id !== 'number') return;
    const { id, method, params } = request;
    try {
      if (typeof method !== 'string' || !(params === undefined || isRecord(params))) {
        throw new HelperFailure('INVALID_ARGUMENT', '请求不完整');
      }
      write(`${JSON.stringify({ id, result: (await call(method, params)) ?? null })}\n`);
    } catch (error) {
      const { code, message, details } = failureOf(error);
      write(`${JSON.stringify({ id, error: { code, message, details } })}\n`);
    }
  }
}
