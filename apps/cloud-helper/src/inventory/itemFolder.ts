/*
 * Reads a skill's or plugin's folder into memory for sharing and tells whether a secret is left in
 * it. Names are filtered and counted first, then the files are read one by one against a size
 * limit. The plugin's server settings are rewritten on the way, with references in place of bound
 * values.
 */
import { readdir, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { isRecord, parseJson, recordOf } from '@qd/core/json.ts';
import { holdsKey } from '@qd/core/redact.ts';
import { HelperFailure } from '../failure.ts';
import { bindSecrets, hasPlainSecret, readServer, type SecretBindings } from './mcpServer.ts';

/** The files of a skill or plugin, as they may leave this computer. */
export interface ItemFolder {
  /**
   * By path relative to the folder, with `/` on each platform.
   */
  files: Record<string, Uint8Array>;
  hasPlainSecret: boolean;
}

const MAX_BYTES = 8 * 1024 * 1024;
const MAX_FILES = 2_000;
/** What tools keep for themselves, and what people keep secrets in. */
const LEFT_OUT = /(?:^|\/)(?:\.git|node_modules|\.DS_Store|\.env(?:\.[^/]*)?)(?:\/|$)/;
const SERVERS = '.mcp.json';

/** Links are left out: they may lead anywhere. */
export async function readItemFolder(
  folder: string,
  bindings: SecretBindings = {},
): Promise<ItemFolder> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const names = entries
    .filter((entry) => entry.isFile())
    .map((entry) => path.relative(folder, path.join(entry.parentPath, entry.name)))
    .map((name) => name.replaceAll(path.sep, '/'))
    .filter((name) => !LEFT_OUT.test(name));
  if (names.length > MAX_FILES) throw tooLarge();

  const result: ItemFolder = { files: {}, hasPlainSecret: false };
  let size = 0;
  for (const name of names.toSorted()) {
    const file = path.join(folder, name);
    // Added up before the file is read, so the one that breaks the limit is not loaded: after 5
    // MiB, a file of 4 MiB makes 9 and ends it.
    size += (await stat(file)).size;
    if (size > MAX_BYTES) throw tooLarge();
    let bytes: Uint8Array = await readFile(file);
    // Names are relative, so this is only the file at the top, not `sub/.mcp.json`.
    if (name === SERVERS) {
      const servers = bindServers(parseJson(String(bytes)), bindings);
      result.hasPlainSecret ||= servers.hasPlainSecret;
      bytes = Buffer.from(JSON.stringify(servers.value, null, 2));
    }
    // Looks at the rewritten bytes, so a key that a binding has replaced no longer counts.
    result.hasPlainSecret ||= holdsKey(String(bytes));
    result.files[name] = bytes;
  }
  return result;
}

/** The servers that a plugin brings along stand by their names, as a rule below `mcpServers`. */
function bindServers(value: unknown, bindings: SecretBindings) {
  const outer = recordOf(value);
  const hasOuter = isRecord(outer.mcpServers);
  let hasSecret = false;
  const servers = Object.entries(hasOuter ? recordOf(outer.mcpServers) : outer).map(
    ([name, configured]) => {
      const server = readServer(configured);
      // What is no server goes back as it was.
      if (!server) return [name, configured];
      // `readServer` adds `transport` itself, so it is taken off again. The remaining fields
      // overlay the original entry, which keeps settings that the spec doesn't know.
      const { transport: _transport, ...bound } = bindSecrets(server, bindings);
      hasSecret ||= hasPlainSecret(bindSecrets(server, bindings));
      return [name, { ...recordOf(configured), ...bound }];
    },
  );
  const bound = Object.fromEntries(servers) as Record<string, unknown>;
  return {
    value: hasOuter ? { ...outer, mcpServers: bound } : bound,
    hasPlainSecret: hasSecret,
  };
}

function tooLarge(): HelperFailure {
  return new HelperFailure('TOO_LARGE', '文件夹太大，不能共享');
}
