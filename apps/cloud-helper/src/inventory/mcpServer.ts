import type { McpServerSpec } from '@qd/contracts/plugin.ts';
import { isRecord, textOrEmpty } from '@qd/core/json.ts';
import { isSecretName, redactSecrets } from '@qd/core/redact.ts';

/** The variables of a server, and the workspace's secrets that they stand for there. */
export type SecretBindings = Readonly<Record<string, string>>;

/** Reads a server as tools configure it. Undefined for what is none. */
export function readServer(value: unknown): McpServerSpec | undefined {
  if (!isRecord(value)) return undefined;
  const command = textOrEmpty(value.command);
  const url = textOrEmpty(value.url);
  if (command) {
    const args = Array.isArray(value.args) ? value.args.map(String) : [];
    const env = textsIn(value.env);
    return { transport: 'stdio', command, ...(args.length > 0 && { args }), ...(env && { env }) };
  }
  const headers = textsIn(value.headers);
  return url ? { transport: 'http', url, ...(headers && { headers }) } : undefined;
}

function textsIn(value: unknown): Record<string, string> | undefined {
  const entries = Object.entries(isRecord(value) ? value : {});
  if (entries.length === 0) return undefined;
  return Object.fromEntries(entries.map(([name, text]) => [name, String(text)]));
}

/** The server with references to the workspace's secrets in place of those variables' values. */
export function bindSecrets(server: McpServerSpec, bindings: SecretBindings): McpServerSpec {
  const bind = (values: Record<string, string>) =>
    Object.fromEntries(
      Object.entries(values).map(([name, value]) => [name, boundValue(name, value, bindings)]),
    );
  if (server.transport === 'http') {
    return { ...server, ...(server.headers && { headers: bind(server.headers) }) };
  }
  return { ...server, ...(server.env && { env: bind(server.env) }) };
}

function boundValue(name: string, value: string, bindings: SecretBindings): string {
  const secretOf = (variable: string) =>
    Object.hasOwn(bindings, variable) ? bindings[variable] : undefined;
  if (isReference(value)) {
    return value.replaceAll(REFERENCE, (whole, variable: string) => {
      const secret = secretOf(variable);
      return secret === undefined ? whole : `\${${secret}}`;
    });
  }
  const secret = secretOf(name);
  if (secret === undefined) return value;
  // What stands before a token says how it is used.
  const scheme = /^(?:bearer|basic)\s+/i.exec(value)?.[0] ?? '';
  return `${scheme}\${${secret}}`;
}

/** The library takes no plain values at all: nobody can tell for sure which of them are secrets. */
export function hasPlainValue(server: McpServerSpec): boolean {
  return valuesOf(server).some(([, value]) => !isReference(value)) || hasPlainSecret(server);
}

export function hasPlainSecret(server: McpServerSpec): boolean {
  if (valuesOf(server).some(isPlainSecret)) return true;
  if (server.transport === 'http') return hasSecretInAddress(server.url);
  return (server.args ?? []).some((arg, index, args) => {
    const [name = '', value] = arg.split(/=(.*)/s);
    if (value !== undefined) return isPlainSecret([name, value]);
    // As in "--token abc".
    return isPlainSecret([args[index - 1] ?? '', arg]) || hasSecretInAddress(arg);
  });
}

/** An address without what may let others in. */
export function shownAddress(address: string): string {
  const { origin, pathname } = URL.parse(address) ?? {};
  if (!origin || origin === 'null') return '';
  return redactSecrets(origin + pathname).replaceAll(SECRET_PLACE, '***');
}

/** Some services give each user an address of his own, which is all that others need. */
const SECRET_PLACE =
  /(?<=\/)(?=[a-z\d-]*\d)(?:[a-z\d]{24,}|[a-f\d]{8}(?:-[a-f\d]{4}){3}-[a-f\d]{12})(?=\/|$)/gi;

const REFERENCE = /\$\{([A-Za-z_]\w*)\}/g;

function isReference(value: string): boolean {
  return value.search(REFERENCE) !== -1;
}

function valuesOf(server: McpServerSpec): [name: string, value: string][] {
  return Object.entries((server.transport === 'http' ? server.headers : server.env) ?? {});
}

function isPlainSecret([name, value]: [name: string, value: string]): boolean {
  if (value === '' || isReference(value)) return false;
  return isSecretName(name) || redactSecrets(value) !== value;
}

function hasSecretInAddress(address: string): boolean {
  const url = URL.parse(address);
  if (!url) return false;
  const isOpen = ([name, value]: [string, string]) =>
    isPlainSecret([name, value]) || (/key$/i.test(name) && !isReference(value));
  const isOwnPlace = url.pathname.search(SECRET_PLACE) !== -1;
  return url.password !== '' || isOwnPlace || [...url.searchParams].some(isOpen);
}
