import { redactSecrets } from '@qd/core/redact.ts';
import { cutText } from '@qd/core/text.ts';

/** Stands for a line break, so that one message is one line of the log. */
export const LINE_BREAK = ' ⏎ ';
const MAX_LOG_LINE = 2000;

/** Of the name of an account, and so of a home folder. */
const LETTER = String.raw`[\w.@-]`;

/** What else no log may hold. */
const SCRUB: readonly [pattern: RegExp, replacement: string][] = [
  [/(\b(?:bearer|basic)\s+)[\w.~+/=-]+/gi, '$1***'],
  // Looks back from each "?", which takes no longer for a thousand addresses in a row.
  [/(?<=https?:\/\/[^\s"'?#]+)\?[^\s"']*/gi, '?***'],
  // Home folders name their owner; the shared ones don't. In a web address they are only a path.
  [new RegExp(String.raw`(?<![\w.~\\-])/Users/(?!Shared(?!${LETTER}))${LETTER}+`, 'g'), '~'],
  [
    new RegExp(
      String.raw`(?<![\w.~/-])[A-Z]:(\\{1,2})Users\1(?!Public(?!${LETTER}))${LETTER}+`,
      'gi',
    ),
    '~',
  ],
];

/** The text without tokens, keys, cookies and the name of the user's home folder. */
export function scrubLog(text: string): string {
  return SCRUB.reduce(
    (rest, [pattern, replacement]) => rest.replace(pattern, replacement),
    redactSecrets(text),
  );
}

/** As much of a message as the log keeps. Scrubbed first: half a secret would pass unseen. */
export function scrubLogLine(text: string): string {
  const scrubbed = scrubLog(text);
  return scrubbed.length > MAX_LOG_LINE ? `${cutText(scrubbed, MAX_LOG_LINE)}…` : scrubbed;
}

export function joinLines(text: string): string {
  return text.replace(/\r?\n/g, LINE_BREAK);
}

/**
 * For a stream that is logged line by line, where no single line gives a private key away. Returns
 * what to log for each line; null for nothing.
 */
export function createKeyHider(): (line: string) => string | null {
  let isInKey = false;
  return (line) => {
    const wasInKey = isInKey;
    if (/-----BEGIN [A-Z\d ]*PRIVATE KEY/.test(line)) isInKey = true;
    if (/-----END [A-Z\d ]*PRIVATE KEY/.test(line)) isInKey = false;
    if (wasInKey) return null;
    return isInKey ? '***' : line;
  };
}
