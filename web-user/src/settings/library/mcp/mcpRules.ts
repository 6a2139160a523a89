import { ZhEnError } from '@qd/core/api/errors.ts';
import { mcpRuleTexts as texts } from './mcpRuleTexts.ts';

// The whole workspace reads the configuration of its servers. So no credential may stand in one,
// whether a file brought it or it was typed: there are only references to variables, as `${NAME}`.

/** A configuration can't be taken as it is. The message tells the user why. */
export class McpImportError extends ZhEnError {
  override name = 'McpImportError';
  /** The file at fault, when it was one of several. */
  fileName?: string;
}

const REFERENCE = String.raw`\$\{[A-Za-z_]\w*\}`;
const EVERY_REFERENCE = new RegExp(REFERENCE, 'g');
const WHOLE_REFERENCE = new RegExp(`^${REFERENCE}$`);
/** As headers have it: the way of signing in may stand before the reference. */
const REFERENCE_VALUE = new RegExp(String.raw`^(?:(?:bearer|basic)\s+)?${REFERENCE}$`, 'i');

const CREDENTIAL_NAME =
  /auth|api[-_]?key|(?:^|[-_])key$|access[-_]?token|(?:^|[-_])token$|password|passwd|secret|credential|cookie|private[-_]?key/i;
/** Credentials that give themselves away. */
const TOKEN_VALUE =
  /(?:^|[\s=:?&{])(?:sk-[\w-]{8,}|gh[pousr]_\w{8,}|github_pat_\w{8,}|AKIA[A-Z\d]{12,}|-----BEGIN [A-Z\d ]*PRIVATE KEY-----)/;

/** A flag, with its value when that follows in the same argument. */
const FLAG = /^--?([^=\s]+)(?:[=\s]\s*(.*))?$/s;
const ASSIGNMENT = /^([A-Za-z_]\w*)=(.*)$/s;
const HEADER_LINE = /^([a-z][\w-]*)\s*:\s*(.+)$/is;
const ADDRESS = /^[a-z][a-z\d+.-]*:\/\//i;
/** Finds the user also in addresses of several hosts, which are no URL. */
const ADDRESS_WITH_USER = /^[a-z][a-z\d+.-]*:\/\/[^/?#]*@/i;

/** Stands in an address for a reference, which could not be parsed. */
const PLACEHOLDER = 'workspace-variable';

export function isReference(value: string, { mayHavePrefix = false } = {}): boolean {
  const pattern = mayHavePrefix ? REFERENCE_VALUE : WHOLE_REFERENCE;
  return pattern.test(value) && !TOKEN_VALUE.test(value);
}

/** An address as a URL. What a reference stands for is unknown, so a word takes its place. */
export function parseAddress(address: string): URL | null {
  return URL.parse(address.replace(EVERY_REFERENCE, PLACEHOLDER));
}

/** Refuses an address that holds a credential, or that no server can have. */
export function checkServerUrl(address: string): void {
  const url = parseAddress(address);
  if (TOKEN_VALUE.test(address) || hasCredential(address)) throw plainSecret();
  if (!url || !/^https?:$/.test(url.protocol)) throw new McpImportError(texts.badUrl);
}

/** Refuses a command that is given a credential. People write arguments into the command too. */
export function checkCommand(command: string, args: readonly string[]): void {
  const words = [...command.split(/\s+/), ...args.map((arg) => arg.trim())];
  if (words.some((word, index) => tellsSecret(word, words[index + 1]))) throw plainSecret();
}

function tellsSecret(arg: string, next = ''): boolean {
  if (TOKEN_VALUE.test(arg)) return true;
  // One argument may be a whole line, as for `sh -c`.
  const parts = arg.split(/\s+(?=-|\w+=)/);
  if (
    parts.length > 1 &&
    parts.some((part, index) => tellsSecret(part, parts[index + 1] ?? next))
  ) {
    return true;
  }

  const [, name = '', value = next] = FLAG.exec(arg) ?? ASSIGNMENT.exec(arg) ?? [];
  if (isPlainCredential(name, value)) return true;
  if (/^(?:headers?|h)$/i.test(name)) {
    const [, header = '', content = ''] = HEADER_LINE.exec(value) ?? [];
    if (isPlainCredential(header, content)) return true;
  }

  const afterEquals = arg.slice(arg.indexOf('=') + 1);
  const afterBlank = arg.slice(arg.search(/\s/) + 1).trim();
  return [arg, afterEquals, afterBlank].some((text) => ADDRESS.test(text) && hasCredential(text));
}

function isPlainCredential(name: string, value: string): boolean {
  return CREDENTIAL_NAME.test(name) && !REFERENCE_VALUE.test(value.trim());
}

function hasCredential(address: string): boolean {
  if (ADDRESS_WITH_USER.test(address)) return true;
  const url = parseAddress(address);
  if (!url) return false;
  return (
    Boolean(url.username || url.password) ||
    [...url.searchParams].some(
      ([name, value]) => CREDENTIAL_NAME.test(name) && value !== PLACEHOLDER,
    )
  );
}

export function plainSecret(): McpImportError {
  return new McpImportError(texts.plainSecret);
}
