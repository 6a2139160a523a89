import type { McpServerSpec, Plugin } from '@qd/contracts/plugin.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { mcpFormTexts as texts } from './mcpFormTexts.ts';
import { checkCommand, checkServerUrl, isReference, McpImportError } from './mcpRules.ts';

/** A name with its value, as two fields have them. */
export type FormPair = readonly [name: string, value: string];

/** What the form holds. Every list has at least one entry, to type into. */
export interface McpFormState {
  name: string;
  kind: McpServerSpec['transport'];
  cmd: string;
  args: readonly string[];
  env: readonly FormPair[];
  url: string;
  /** The variable with the token that the server asks for. */
  bearer: string;
  /** Headers whose values may tell the way of signing in before the variable. */
  hdr: readonly FormPair[];
  /** Headers and their variables. */
  hvar: readonly FormPair[];
}

export const EMPTY_PAIR: FormPair = ['', ''];

export const EMPTY_MCP_FORM: McpFormState = {
  name: '',
  kind: 'stdio',
  cmd: '',
  args: [''],
  env: [EMPTY_PAIR],
  url: '',
  bearer: '',
  hdr: [EMPTY_PAIR],
  hvar: [EMPTY_PAIR],
};

const VARIABLE_NAME = /^[A-Z_][A-Z\d_]*$/;
const REFERENCE = /\$\{([A-Z_][A-Z\d_]*)\}/;
const WHOLE_REFERENCE = new RegExp(`^${REFERENCE.source}$`);
const BEARER_VALUE = new RegExp(`^Bearer ${REFERENCE.source}$`);

/** The reference that a field means, by the variable's name too. Undefined for plain text. */
function toVariableValue(text: string, mayHavePrefix: boolean): string | undefined {
  const typed = text.trim();
  const value = VARIABLE_NAME.test(typed) ? `\${${typed}}` : typed;
  return REFERENCE.test(value) && isReference(value, { mayHavePrefix }) ? value : undefined;
}

export function mcpFormFromPlugin({ name, mcp }: Pick<Plugin, 'name' | 'mcp'>): McpFormState {
  const form = { ...EMPTY_MCP_FORM, name };
  if (!mcp) return form;
  if (mcp.transport === 'stdio') {
    const env = Object.entries(mcp.env ?? {}).map(([key, value]): FormPair => [
      key,
      WHOLE_REFERENCE.exec(value)?.[1] ?? value,
    ]);
    return {
      ...form,
      kind: 'stdio',
      cmd: mcp.command,
      args: mcp.args?.length ? mcp.args : form.args,
      env: orEmptyPair(env),
    };
  }

  let { bearer } = form;
  const hdr: FormPair[] = [];
  const hvar: FormPair[] = [];
  for (const [header, value] of Object.entries(mcp.headers ?? {})) {
    const token = /^authorization$/i.test(header) && BEARER_VALUE.exec(value)?.[1];
    const variable = WHOLE_REFERENCE.exec(value)?.[1];
    if (token) bearer = token;
    else if (variable) hvar.push([header, variable]);
    else hdr.push([header, value]);
  }
  const headers = { hdr: orEmptyPair(hdr), hvar: orEmptyPair(hvar) };
  return { ...form, kind: 'http', url: mcp.url, bearer, ...headers };
}

function orEmptyPair(pairs: readonly FormPair[]): readonly FormPair[] {
  return pairs.length > 0 ? pairs : [EMPTY_PAIR];
}

/** What the service is to keep, or an `McpImportError` for the first value that it may not. */
export function mcpSpecFromForm(form: McpFormState): McpServerSpec {
  if (form.kind === 'stdio') {
    const env = readPairs(form.env, { where: texts.env });
    const command = form.cmd.trim();
    const args = form.args.map((arg) => arg.trim()).filter(Boolean);
    checkCommand(command, args);
    return {
      transport: 'stdio',
      command,
      ...(args.length > 0 && { args }),
      ...(env.length > 0 && { env: Object.fromEntries(env) }),
    };
  }

  const headers = [
    ...readBearer(form.bearer.trim()),
    ...readPairs(form.hdr, { where: texts.headers, mayHavePrefix: true }),
    ...readPairs(form.hvar, { where: texts.variableHeaders }),
  ];
  const url = form.url.trim();
  checkServerUrl(url);
  return {
    transport: 'http',
    url,
    ...(headers.length > 0 && { headers: Object.fromEntries(headers) }),
  };
}

function readBearer(text: string): FormPair[] {
  if (!text) return [];
  const value = toVariableValue(text, false);
  // The text isn't repeated: it may be the token itself.
  if (!value) throw invalidValue(texts.bearer);
  return [['Authorization', `Bearer ${value}`]];
}

function readPairs(
  pairs: readonly FormPair[],
  { where, mayHavePrefix = false }: { where: TextPair; mayHavePrefix?: boolean },
): FormPair[] {
  return pairs
    .map(([name, text]): FormPair => [name.trim(), text.trim()])
    .filter(([name, text]) => name || text)
    .map(([name, text]) => {
      const value = toVariableValue(text, mayHavePrefix);
      if (!name || !value) {
        throw invalidValue(formatPair(texts.named, { where, key: name || texts.noName }));
      }
      return [name, value];
    });
}

function invalidValue(what: TextPair): McpImportError {
  return new McpImportError(formatPair(texts.invalidValue, { what }));
}

export function mcpFormComplete({ name, kind, cmd, url }: McpFormState): boolean {
  if (!name.trim()) return false;
  return kind === 'stdio' ? cmd.trim() !== '' : /^https?:\/\/\S/.test(url.trim());
}
