import { cutText } from '@qd/core/text.ts';

/** Stands for a line break, so that one message is one line of the log. */
export const LINE_BREAK = ' ⏎ ';
const MAX_LOG_LINE = 2000;

// Quotes may be escaped, in JSON within JSON.
const QUOTE = String.raw`\\*["']?`;
const COLON = String.raw`${QUOTE}[ \t]*:[ \t]*${QUOTE}`;
const COLON_OR_EQUALS = String.raw`${QUOTE}[ \t]*[:=][ \t]*${QUOTE}`;
const SCHEME = String.raw`(?:(?:bearer|basic)\s+)?`;
/** Names that tell by what they contain, and those that tell by their end. */
const SECRET_PART = String.raw`(?:secret|(?:access|private)[-_]?key|_token)[\w-]{0,64}`;
const SECRET_END =
  '(?:token|authorization|password|passwd|secret|api[-_]?key|cookie|credential|signature|sig)';
/** Of the name of an account, and so of a home folder. */
const LETTER = String.raw`[\w.@-]`;

/** Hides what follows the part that stays. */
function after(kept: string, secret: string): [RegExp, string] {
  return [new RegExp(`(${kept})${secret}`, 'gi'), '$1***'];
}

/**
 * What no log may hold, and what stands there instead. In this order: a private key goes first,
 * before a later row cuts it into pieces.
 */
const SCRUB: readonly [pattern: RegExp, replacement: string][] = [
  [
    /-----BEGIN [A-Z\d ]*PRIVATE KEY[^]*?(?:-----END [A-Z\d ]*PRIVATE KEY(?: BLOCK)?-----|$)/g,
    '***',
  ],
  // A password in an address: "https://user:***@host".
  [/(:\/\/[^\s/:@"']*:)[^\s/"']+(?=@)/g, '$1***'],
  // Looks back from each "?", which takes no longer for a thousand addresses in a row.
  [/(?<=https?:\/\/[^\s"'?#]+)\?[^\s"']*/gi, '?***'],
  after(`(?:cookie|authorization)${COLON}`, String.raw`[^"\r\n⏎]*`),
  after(SECRET_PART + COLON_OR_EQUALS, String.raw`[^\s"',;&]+`),
  after(String.raw`\b(?:bearer|basic)\s+`, String.raw`[\w.~+/=-]+`),
  // A JSON Web Token, also a cut one.
  [/eyJ[\w-]{8,}(?:\.[\w-]*){0,2}/g, '***'],
  after(SECRET_END + COLON_OR_EQUALS + SCHEME, String.raw`[^\s"&,;}]+`),
  [/\bsk-[\w-]{12,}/g, 'sk-***'],
  [/\bgh[pousr]_[A-Za-z\d]{20,}/g, '***'],
  [/\bgithub_pat_\w{20,}/g, '***'],
  [/\b(?:AKIA|ASIA)[A-Z\d]{16}\b/g, '***'],
  [/\bxox[abeprs]-[A-Za-z\d-]{10,}/g, '***'],
  [/\bAIza[\w-]{35}/g, '***'],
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
