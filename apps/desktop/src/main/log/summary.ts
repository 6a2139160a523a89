import { cutText } from '@qd/core/text.ts';
import { originOf } from '@qd/shell/origin.ts';
import { LINE_BREAK } from './redact.ts';

/** What a log line says of a failure. */
export function errSummary(error: unknown): string {
  if (typeof error === 'string') return firstLine(error);
  if (typeof error !== 'object' || error === null) return typeof error;

  const { code, message } = error as { code?: unknown; message?: unknown };
  const codeText = typeof code === 'string' || typeof code === 'number' ? firstLine(`${code}`) : '';
  const messageText = typeof message === 'string' ? firstLine(message) : '';
  if (error instanceof Error) {
    const name = firstLine(error.name);
    return codeText ? `${name}(${codeText})` : `${name}: ${messageText}`;
  }
  if (codeText) return `object: code=${codeText}`;
  return messageText ? `object: ${messageText}` : 'object';
}

/** The first stack frames, to go behind a summary. */
export function stackTop(error: unknown, count = 3): string {
  if (!(error instanceof Error) || !error.stack) return '';
  const lines = error.stack.split('\n').slice(1);
  const frames = lines.map((line) => line.trim()).filter((line) => line.startsWith('at '));
  return frames
    .slice(0, count)
    .map((frame) => LINE_BREAK + frame)
    .join('');
}

/** As much of an address as the log may name. */
export function originForLog(url: string): string {
  return URL.canParse(url) ? originOf(url) : '地址不合法';
}

function firstLine(text: string): string {
  return cutText(text.split(/\r?\n/, 1)[0] ?? '', 200);
}
