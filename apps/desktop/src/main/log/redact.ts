import { cutText } from '@qd/core/text.ts';

/** Stands for a line break, so that one message is one line of the log. */
export const LINE_BREAK = ' ⏎ ';
const MAX_LOG_LINE = 2000;

// Quotes may be escaped, in JSON within JSON.
const QUOTE = String.raw`\\*["']?`;
const COLON = String.raw`${QUOTE}[ \t]*:[ \t]*${QUOTE}`;
const EQUALS = String.raw`${QUOTE}[ \t]*[:=][ \t]*${QUOTE}`;
const ACCOUNT = String.raw`[\w.@-]`;

/**
 * What no log may hold, and what stands there instead. In this order: a private key goes first,
 * before a later row cuts it into pieces.
 */
const SCRUB: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [
    /-----BEGIN [A-Z\d ]*PRIVATE KEY[^]*?(?:-----END [A-Z\d ]*PRIVATE KEY(?: BLOCK)?-----|$)/g,
    '***',
  ],
  // Looks back from each "?", which takes no longer for a thousand addresses in a row.
  [/(?<=https?:\/\/[^\s"'?#]+)\?[^\s"']*/gi, '?***'],
  [new RegExp(String.raw`((?:cookie|authorization)${COLON})[^"\r\n⏎]*`, 'gi'), '$1***'],
  [
    new RegExp(
      String.raw`((?:secret|(?:access|private)[-_]?key|_token)[\w-]{0,64}${EQUALS})[^\s"',;&]+`,
      'gi',
    ),
    '$1***',
  ],
  [/\b((?:bearer|basic)\s+)[\w.~+/=-]+/gi, '$1***'],
  // A JSON Web Token, also a cut one.
  [/eyJ[\w-]{8,}(?:\.[\w-]*){0,2}/g, '***'],
  [
    new RegExp(
      String.raw`((?:token|authorization|password|passwd|secret|api[-_]?key|cookie|credential|signature|sig)${EQUALS}(?:(?:bearer|basic)\s+)?)[^\s"&,;}]+`,
      'gi',
    ),
    '$1***',
  ],
  [/\bsk-[\w-]{12,}/g, 'sk-***'],
  [/\bgh[pousr]_[A-Za-z\d]{20,}/g, '***'],
  [/\bgithub_pat_\w{20,}/g, '***'],
  [/\b(?:AKIA|ASIA)[A-Z\d]{16}\b/g, '***'],
  [/\bxox[abeprs]-[A-Za-z\d-]{10,}/g, '***'],
  [/\bAIza[\w-]{35}/g, '***'],
  // Home folders name their owner; the shared ones don't. In a web address they are only a path.
  [new RegExp(String.raw`(?<![\w.~\\-])/Users/(?!Shared(?!${ACCOUNT}))${ACCOUNT}+`, 'g'), '~'],
  [
    new RegExp(
      String.raw`(?<![\w.~/-])[A-Z]:(\\{1,2})Users\1(?!Public(?!${ACCOUNT}))${ACCOUNT}+`,
      'gi',
    ),
    '~',
  ],
];

/** The text without tokens, keys, cookies and the name of the user's home folder. */
export function scrubLog(text: string): string {
  return SCRUB.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), text);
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
