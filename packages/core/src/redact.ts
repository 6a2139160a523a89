// Quotes may be escaped, in JSON within JSON.
const QUOTE = String.raw`\\*["']?`;
const COLON = String.raw`${QUOTE}[ \t]*:[ \t]*${QUOTE}`;
const COLON_OR_EQUALS = String.raw`${QUOTE}[ \t]*[:=][ \t]*${QUOTE}`;
const SCHEME = String.raw`(?:(?:bearer|basic)\s+)?`;
/** Names that tell by what they contain, and those that tell by their end. */
const SECRET_PART = String.raw`(?:secret|(?:access|private)[-_]?key|_token)[\w-]{0,64}`;
const SECRET_END =
  '(?:token|authorization|password|passwd|secret|api[-_]?key|cookie|credential|signature|sig)';

/** Hides what follows the part that stays. */
function after(kept: string, secret: string): [RegExp, string] {
  return [new RegExp(`(${kept})${secret}`, 'gi'), '$1***'];
}

type Row = readonly [pattern: RegExp, replacement: string];

const PRIVATE_KEY: Row = [
  /-----BEGIN [A-Z\d ]*PRIVATE KEY[^]*?(?:-----END [A-Z\d ]*PRIVATE KEY(?: BLOCK)?-----|$)/g,
  '***',
];

/** Those that their own form gives away. */
const KEYS: readonly Row[] = [
  [/\bsk-[\w-]{12,}/g, 'sk-***'],
  [/\bgh[pousr]_[A-Za-z\d]{20,}/g, '***'],
  [/\bgithub_pat_\w{20,}/g, '***'],
  [/\b(?:AKIA|ASIA)[A-Z\d]{16}\b/g, '***'],
  [/\bxox[abeprs]-[A-Za-z\d-]{10,}/g, '***'],
  [/\bAIza[\w-]{35}/g, '***'],
];

/**
 * Secrets, and what stands there instead. In this order: a private key goes first, before a later row
 * cuts it into pieces.
 */
const SECRETS: readonly Row[] = [
  PRIVATE_KEY,
  // A password in an address: "https://user:***@host".
  [/(:\/\/[^\s/:@"']*:)[^\s/"']+(?=@)/g, '$1***'],
  after(`(?:cookie|authorization)${COLON}`, String.raw`[^"\r\n⏎]*`),
  after(SECRET_PART + COLON_OR_EQUALS, String.raw`[^\s"',;&]+`),
  // A word after "basic" is none.
  after(String.raw`\b(?:bearer|basic)\s+`, String.raw`(?=[\w.~+/-]{0,256}[\d=])[\w.~+/=-]{8,}`),
  after(SECRET_END + COLON_OR_EQUALS + SCHEME, String.raw`[^\s"&,;}]+`),
  // As in a file of variables.
  [/\b([A-Z][A-Z\d_]{0,64}_(?:KEY|PASS|PWD|DSN)["']?[ \t]*[:=][ \t]*["']?)[^\s"',;]+/g, '$1***'],
  ...KEYS,
  // A JSON Web Token, also a cut one.
  [/eyJ[\w-]{8,}(?:\.[\w-]*){0,2}/g, '***'],
];

/** The text without tokens, keys, passwords and cookies. */
export function redactSecrets(text: string): string {
  return SECRETS.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), text);
}

/** Other things begin like a token, such as the source map in a script. */
const WHOLE_TOKEN: Row = [/eyJ[\w-]{8,}\.eyJ[\w-]{8,}\.[\w-]{8,}/g, '***'];

/** Whether there is a key in the text beyond doubt. An example such as "sk-your-own-key" is none. */
export function holdsKey(text: string): boolean {
  return [PRIVATE_KEY, ...KEYS, WHOLE_TOKEN].some(([pattern]) =>
    text.match(pattern)?.some((found) => /\d/.test(found) && !/example/i.test(found)),
  );
}

const SECRET_NAME = new RegExp(`(?:${SECRET_PART}|${SECRET_END})$`, 'i');

/** Whether a field or variable of this name holds a secret. */
export function isSecretName(name: string): boolean {
  return SECRET_NAME.test(name) || /_(?:KEY|PASS|PWD|DSN)$/.test(name);
}
