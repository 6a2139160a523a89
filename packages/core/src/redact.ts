// Quotes may be escaped, in JSON within JSON.
const QUOTE = String.raw`\\*["']?`;
const COLON = String.raw`${QUOTE}[ \t]*:[ \t]*${QUOTE}`;
const COLON_OR_EQUALS = String.raw`${QUOTE}[ \t]*[:=][ \t]*${QUOTE}`;
const SCHEME = String.raw`(?:(?:bearer|basic)\s+)?`;
/**
 * Names that tell by what they contain, and those that tell by their end. Most texts hold no secret, so
 * fewer count than in what the user keeps as one (`secretsIn`).
 */
const SECRET_PART = String.raw`(?:secret|(?:access|private)[-_]?key|_token)[\w-]{0,64}`;
const SECRET_END =
  '(?:token|authorization|password|passwd|secret|api[-_]?key|cookie|credential|signature|sig)';

/** The value behind an opening quote, or one without quotes. */
const VALUE = String.raw`(?:(?<=")[^"\\\r\n]+|(?<=')[^'\\\r\n]+|[^\s"',;}]+)`;
/** Of a variable, in lists that keep name and value apart. */
const VARIABLE = String.raw`[\w.-]{0,64}(?:secret|token|passw(?:or)?d|credential|_(?:key|pass|pwd|dsn))[\w-]{0,64}`;
const NAME_FIELD = `(?:name|key)${COLON}${VARIABLE}`;
const NEXT_FIELD = String.raw`${QUOTE}[\s,]{1,40}${QUOTE}`;
/** What else stands in the same command. */
const REST = String.raw`\b[^\r\n|;]{0,400}?\s`;

/** Hides what follows the part that stays. */
function after(kept: string, secret: string, flags = 'gi'): [RegExp, string] {
  return [new RegExp(`(${kept})${secret}`, flags), '$1***'];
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
  [/\bnpm_[A-Za-z\d]{30,}/g, '***'],
  [/\bglpat-[\w-]{20,}/g, '***'],
  [/\b[rs]k_(?:live|test)_[A-Za-z\d]{16,}/g, '***'],
  [/\bhf_[A-Za-z\d]{30,}/g, '***'],
  [/\bpypi-[\w-]{40,}/g, '***'],
  [/\bSG\.[\w-]{16,}\.[\w-]{16,}/g, '***'],
  [/\bAccountKey=[A-Za-z\d+/=]{40,}/g, 'AccountKey=***'],
];

/** As commands take them, which name the option or the user before. */
const ARGUMENTS: readonly Row[] = [
  after(`\\bcurl${REST}(?:-[a-z]*u|--(?:proxy-)?user)[ =]?["']?[^\\s:"']{1,100}:`, VALUE),
  // Not "-P", which is a port.
  after(`\\b(?:mysql\\w*|mariadb[\\w-]*)${REST}-p["']?`, VALUE, 'g'),
  after(`\\b(?:sshpass|(?:docker|podman) login)${REST}-p[ =]?["']?`, VALUE, 'g'),
  after(
    String.raw`--(?:[a-z\d]+-){0,4}(?:passwd|password|passphrase|token|secret|(?:api|access|secret)-?key)[ \t]+(?!["']?[-<$])["']?`,
    VALUE,
  ),
  // In the file that keeps sign-ins for several programs.
  after(
    String.raw`\b(?:machine\s+\S+|default\s+login\s+\S+)(?:\s+(?:login|account)\s+\S+){0,2}\s+password\s+`,
    String.raw`\S+`,
  ),
];

/**
 * Secrets, and what stands there instead. In this order: a private key goes first, before a later row
 * cuts it into pieces.
 */
const SECRETS: readonly Row[] = [
  PRIVATE_KEY,
  // A password in an address: "https://user:***@host".
  [/(:\/\/[^\s/:@"']*:)[^\s/"']+(?=@)/g, '$1***'],
  ...ARGUMENTS,
  after(`${NAME_FIELD}${NEXT_FIELD}value${COLON}`, VALUE),
  after(`(?:cookie|authorization)${COLON}`, String.raw`[^"\r\n⏎]*`),
  // The rows below take a value with blanks for several words.
  after(
    String.raw`(?:${SECRET_PART}|${SECRET_END})\\*"[ \t]*:[ \t]*\\*"`,
    String.raw`[^"\\\s]*[ \t][^"\\\r\n]*`,
  ),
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

/** The name may follow the value. It matches without one, too: else a long value is read over and over. */
const VALUE_FIRST = new RegExp(`(value${COLON})${VALUE}(?=(${NEXT_FIELD}${NAME_FIELD})?)`, 'gi');

/** The text without tokens, keys, passwords and cookies. */
export function redactSecrets(text: string): string {
  return SECRETS.reduce(
    (rest, [pattern, replacement]) => rest.replace(pattern, replacement),
    text,
  ).replace(VALUE_FIRST, (field: string, kept: string, name?: string) =>
    name === undefined ? field : `${kept}***`,
  );
}

/** Other things begin like a token, such as the source map in a script. */
const WHOLE_TOKEN: Row = [/(?<![\w-])eyJ[\w-]{8,}\.eyJ[\w-]{8,}\.[\w-]{8,}/g, '***'];

/** Whether there is a key in the text beyond doubt. An example such as "sk-your-own-key" is none. */
export function holdsKey(text: string): boolean {
  return [PRIVATE_KEY, ...KEYS, WHOLE_TOKEN].some(([pattern]) =>
    text.match(pattern)?.some((found) => /\d/.test(found) && !/example/i.test(found)),
  );
}

const SECRET_NAME = new RegExp(`(?:${SECRET_PART}|${SECRET_END})$`, 'i');

/** `MAX_TOKENS=1000` tells how many there are, and is no token. */
export function isAmount({ name, value }: { name: string; value: string }): boolean {
  return /^\d{1,8}$/.test(value) && !/SECRET|PASSWORD|DSN/i.test(name);
}

const REFERENCE = /^\$\{[A-Za-z_]\w*\}$/;

/** Whether a variable is a secret itself. It may refer to one, as in `${API_KEY}`. */
export function isPlainSecret(variable: { name: string; value: string }): boolean {
  const isNamedSo = /KEY|TOKEN|SECRET|PASSWORD|DSN/i.test(variable.name);
  return isNamedSo && !REFERENCE.test(variable.value) && !isAmount(variable);
}

/** Whether a field or variable of this name holds a secret. */
export function isSecretName(name: string): boolean {
  return SECRET_NAME.test(name) || /_(?:KEY|PASS|PWD|DSN)$/.test(name);
}
