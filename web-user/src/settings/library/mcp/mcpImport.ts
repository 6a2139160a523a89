import type { McpServerSpec } from '@qd/contracts/plugin.ts';
import { isRecord, parseJson } from '@qd/core/json.ts';
import { formatPair } from '@qd/core/text.ts';
import { isLocalPath, isLocalUrl } from './localTargets.ts';
import {
  checkCommand,
  checkServerUrl,
  isReference,
  McpImportError,
  parseAddress,
  plainSecret,
} from './mcpRules.ts';
import { mcpRuleTexts as texts } from './mcpRuleTexts.ts';

export const MCP_IMPORT_MAX_FILES = 20;
const MCP_IMPORT_MAX_FILE_BYTES = 10 * 1024 * 1024;
/** In one file. */
const MCP_IMPORT_MAX_SERVERS = 64;

const MCP_NAME_PATTERN = /^[\w.-]{1,64}$/;

export interface ImportedMcpServer {
  name: string;
  mcp: McpServerSpec;
  /** It works on one computer alone. */
  localOnly: boolean;
}

/**
 * The servers of all files, or an `McpImportError` for the first thing that is wrong with any.
 * No server may be called as one that the library has.
 */
export async function readMcpImportFiles(
  files: readonly File[],
  listTakenNames: () => Promise<readonly string[]>,
): Promise<ImportedMcpServer[]> {
  if (files.length > MCP_IMPORT_MAX_FILES) {
    throw new McpImportError(formatPair(texts.tooManyFiles, { n: MCP_IMPORT_MAX_FILES }));
  }
  const servers: ImportedMcpServer[] = [];
  for (const file of files) {
    try {
      servers.push(...parseMcpJson(await readFile(file)));
    } catch (error) {
      if (error instanceof McpImportError && files.length > 1) error.fileName = file.name;
      throw error;
    }
  }

  if (servers.some(({ localOnly }) => localOnly)) throw new McpImportError(texts.localOnly);
  const taken = new Set(await listTakenNames());
  for (const { name } of servers) {
    if (taken.has(name)) throw nameTaken(name);
    taken.add(name);
  }
  return servers;
}

export function nameTaken(name: string): McpImportError {
  return new McpImportError(formatPair(texts.exists, { name }));
}

async function readFile(file: File): Promise<string> {
  if (!/\.json$/i.test(file.name)) throw new McpImportError(texts.notJsonFile);
  if (file.size === 0) throw new McpImportError(texts.emptyFile);
  if (file.size > MCP_IMPORT_MAX_FILE_BYTES) throw new McpImportError(texts.fileTooLarge);
  return file.text();
}

/** Takes one server, or several by name below `mcpServers`, as most agents keep them. */
export function parseMcpJson(text: string): ImportedMcpServer[] {
  const config = parseJson(text.replace(/^\uFEFF/, ''));
  if (config === undefined) throw new McpImportError(texts.invalidJson);
  if (!isRecord(config)) throw new McpImportError(texts.notObject);
  if (!Object.hasOwn(config, 'mcpServers')) return [parseMcpServerEntry(config)];

  const entries = isRecord(config.mcpServers) ? Object.entries(config.mcpServers) : [];
  if (entries.length === 0) throw new McpImportError(texts.noServers);
  if (entries.length > MCP_IMPORT_MAX_SERVERS) {
    throw new McpImportError(formatPair(texts.tooManyServers, { n: MCP_IMPORT_MAX_SERVERS }));
  }
  return entries.map(([name, entry]) => parseMcpServerEntry(entry, name));
}

function parseMcpServerEntry(entry: unknown, memberName = ''): ImportedMcpServer {
  if (!isRecord(entry)) throw new McpImportError(texts.notObject);
  const url = trimmed(entry.url);
  const command = trimmed(entry.command) || trimmed(entry.cmd);
  if (Boolean(url) === Boolean(command)) throw new McpImportError(texts.urlOrCommand);
  const { args = [] } = entry;
  if (!isListOfTexts(args)) throw new McpImportError(texts.badArgs);

  checkCommand(command, args);
  const env = parseReferenceMap(entry.env, { label: 'env' });
  const headers = parseReferenceMap(entry.headers, { label: 'headers', mayHavePrefix: true });
  if (url) checkServerUrl(url);

  const places = [trimmed(entry.cwd), trimmed(entry.workingDirectory), command];
  const argValues = args.map((arg) => arg.replace(/^--?[^=]+=/, ''));
  const name =
    trimmed(entry.name) || memberName || (url && parseAddress(url)?.hostname) || 'local-mcp';
  if (!MCP_NAME_PATTERN.test(name)) throw new McpImportError(formatPair(texts.badName, { name }));
  return {
    name,
    mcp: url
      ? { transport: 'http', url, ...(headers && { headers }) }
      : { transport: 'stdio', command, ...(args.length > 0 && { args }), ...(env && { env }) },
    localOnly: isLocalUrl(url) || [...places, ...argValues].some(isLocalPath),
  };
}

function parseReferenceMap(
  map: unknown,
  { label, mayHavePrefix }: { label: string; mayHavePrefix?: boolean },
): Record<string, string> | undefined {
  if (map === undefined) return undefined;
  const entries = isRecord(map) ? Object.entries(map) : [];
  if (!isRecord(map) || !entries.every((entry): entry is [string, string] => isText(entry[1]))) {
    throw new McpImportError(formatPair(texts.badMap, { label }));
  }
  const references = entries.map(([name, value]) => [name, value.trim()] as const);
  if (!references.every(([, value]) => isReference(value, { mayHavePrefix }))) throw plainSecret();
  // A plain object would lose a member that is called `__proto__`.
  return references.length > 0 ? Object.fromEntries(references) : undefined;
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}

function isListOfTexts(value: unknown): value is string[] {
  return Array.isArray(value) && value.every(isText);
}

function trimmed(value: unknown): string {
  return isText(value) ? value.trim() : '';
}
