import { isSameOrigin, originOf } from '@qd/shell/origin.ts';
import type { ConsoleMessage } from '@qd/shell/page.ts';
import type { Log } from './fileLog.ts';
import { limiter } from './limiter.ts';
import { joinLines, LINE_BREAK, scrubLog } from './redact.ts';

const PIECE_LENGTH = 1900;
const MAX_PIECES = 3;
const DIAGNOSTICS_PER_HOUR = 300;
const ERRORS_PER_RUN = 50;

/**
 * Keeps what the interface writes to its console about its own faults: "[diag]" lines and errors
 * that nothing caught. Embedded pages and outside scripts can't write here.
 */
export function createRendererErrorLog(write: Log, now?: () => number) {
  const diagnostics = limiter({
    write,
    now,
    what: '前端诊断',
    perMinute: 30,
    cap: DIAGNOSTICS_PER_HOUR,
    capWindowMs: 3_600_000,
  });
  const errors = limiter({ write, now, what: '渲染错误', perMinute: 10, cap: ERRORS_PER_RUN });

  function writeDiagnostic(message: string): void {
    if (!diagnostics.take()) return;
    write(`[renderer] ${joinLines(scrubLog(message)).slice(0, PIECE_LENGTH)}`);
    if (diagnostics.full()) {
      write(`[renderer] 这一小时已记满 ${DIAGNOSTICS_PER_HOUR} 条前端诊断，下一小时再记`);
    }
  }

  function writeError(message: string): void {
    if (!errors.take()) return;
    const lines = scrubLog(message)
      .split('\n')
      .map((line) => line.trim());
    const text = lines.filter((line) => line !== '').join(LINE_BREAK);
    for (let piece = 0; piece < MAX_PIECES && piece * PIECE_LENGTH < text.length; piece += 1) {
      const part = text.slice(piece * PIECE_LENGTH, (piece + 1) * PIECE_LENGTH);
      write(`[renderer] ${piece > 0 ? `(${piece + 1}) ` : ''}${part}`);
    }
    if (errors.full()) {
      write(`[renderer] 本次运行已记满 ${ERRORS_PER_RUN} 条渲染错误，之后的不再记录`);
    }
  }

  return (console: ConsoleMessage): void => {
    const { level, message } = console;
    if (!isOwn(console) || (level !== 'error' && level !== 'warning')) return;
    if (message.startsWith('[diag]')) writeDiagnostic(message);
    else if (level === 'error' && /^(?:\[ErrorBoundary\]|Uncaught)/.test(message))
      writeError(message);
  };
}

/** From the page's top frame, and from a script of the same origin. */
function isOwn({ frame, sourceUrl }: ConsoleMessage): boolean {
  if (!frame || frame.parent) return false;
  return !sourceUrl || isSameOrigin(originOf(sourceUrl), frame.origin);
}
