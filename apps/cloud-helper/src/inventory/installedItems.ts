/*
 * Collects what is installed for two agents' tools below the home folder: skills from their
 * folders, plugins from a JSON list, and MCP servers from settings files. Each search gives a list
 * of items, and the lists are joined. The `item` part of each is a redacted description meant for
 * others, while `folder` or `server` beside it keeps the full source for a later copy.
 */
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import type { HarnessId } from '@qd/contracts/common.ts';
import type { InventoryRecordItem, McpServerSpec } from '@qd/contracts/plugin.ts';
import { isRecord, parseJson, recordOf, textOrEmpty } from '@qd/core/json.ts';
import { redactSecrets } from '@qd/core/redact.ts';
import { cutText } from '@qd/core/text.ts';
import { realFolder } from '../exec/folders.ts';
import { readCodexServers } from './codexServers.ts';
import { readItemFolder } from './itemFolder.ts';
import { hasPlainValue, readServer, shownAddress } from './mcpServer.ts';

/** A skill, plugin or MCP server that the user has installed for an agent's tool. */
export interface InstalledItem {
  /** What others may know of it. */
  item: InventoryRecordItem;
  /** Of a skill or plugin: its real path. */
  folder?: string;
  server?: McpServerSpec;
}

const MAX_DESCRIPTION = 500;

export async function findInstalledItems(home: string): Promise<InstalledItem[]> {
  // A folder or settings file that can't be read adds nothing instead of failing the search, so a
  // tool that isn't there is no error.
  const found = await Promise.all([
    findSkills('claude_code', path.join(home, '.claude/skills')),
    findSkills('codex', path.join(home, '.codex/skills')),
    findPlugins(path.join(home, '.claude/plugins/installed_plugins.json')),
    findServers('claude_code', readClaudeServers(path.join(home, '.claude.json'))),
    findServers('codex', readCodexServers(path.join(home, '.codex/config.toml'))),
  ]);
  return found.flat();
}

async function findSkills(family: HarnessId, folder: string): Promise<InstalledItem[]> {
  const names = await readdir(folder).catch(() => []);
  const skills = names.map(async (name): Promise<InstalledItem[]> => {
    const own = await realFolder(path.join(folder, name));
    const text = own && (await readFile(path.join(own, 'SKILL.md'), 'utf8').catch(() => ''));
    // Only a folder with a `SKILL.md` that has some text counts as a skill; other entries are
    // passed over.
    if (!own || !text) return [];
    // The head is what stands between a first line `---` and the next one. Without it the skill is
    // still listed, with no version or description.
    const head = /^---\r?\n([^]*?)\r?\n---/.exec(text)?.[1] ?? '';
    // Reads a value from a single line, without its quotes: `version: "1.2"` gives `1.2`. A value
    // that starts with `|` or `>` goes on over further lines and gives undefined.
    const field = (key: string) =>
      new RegExp(`^${key}:[ \\t]*(["']?)([^|>\\s].*?)\\1[ \\t]*$`, 'm').exec(head)?.[2];
    const about: InventoryRecordItem = {
      family,
      kind: 'skill' as const,
      scope: 'user',
      name,
      version: field('version'),
      description: field('description'),
      has_hooks: /^hooks:/m.test(head),
    };
    return [await folderItem(about, own)];
  });
  return (await Promise.all(skills)).flat();
}

/** The tool lists its plugins as "name@market", each with the folder that it lies in. */
async function findPlugins(list: string): Promise<InstalledItem[]> {
  const plugins = Object.entries(recordOf((await readJson(list)).plugins));
  const items = plugins.map(async ([name, installed]): Promise<InstalledItem[]> => {
    // Where a plugin has a list of installations, the first one counts.
    const record = recordOf(Array.isArray(installed) ? installed[0] : installed);
    const place = textOrEmpty(record.installPath);
    // A missing or relative path is not resolved against the working directory; the plugin is left
    // out.
    const own = path.isAbsolute(place) ? await realFolder(place) : undefined;
    if (own === undefined) return [];
    const manifest = await readJson(path.join(own, '.claude-plugin/plugin.json'));
    // A missing file reads as an empty record, so the key count below is 0 and only the manifest
    // can still announce hooks.
    const hooks = await readJson(path.join(own, 'hooks/hooks.json'));
    const about: InventoryRecordItem = {
      family: 'claude_code',
      kind: 'plugin' as const,
      scope: 'user',
      name,
      version: textOrEmpty(manifest.version) || textOrEmpty(record.version),
      description: textOrEmpty(manifest.description),
      has_hooks: manifest.hooks !== undefined || Object.keys(hooks).length > 0,
    };
    return [await folderItem(about, own)];
  });
  return (await Promise.all(items)).flat();
}

async function readClaudeServers(file: string): Promise<Record<string, unknown>> {
  return recordOf((await readJson(file)).mcpServers);
}

async function findServers(
  family: HarnessId,
  servers: Promise<Record<string, unknown>>,
): Promise<InstalledItem[]> {
  return Object.entries(await servers).flatMap(([name, configured]) => {
    const server = readServer(configured);
    if (!server) return [];
    const { transport } = server;
    // The summary leaves out a command's arguments and an address's query, where tokens often
    // stand.
    const address =
      transport === 'http'
        ? { url: shownAddress(server.url) }
        : { command: redactSecrets(server.command) };
    // Any value in clear sets `has_plaintext_secret` here, even `LEVEL=info`, because
    // `hasPlainValue` doesn't try to tell harmless ones apart.
    const item: InventoryRecordItem = {
      family,
      kind: 'mcp',
      scope: 'user',
      name,
      has_hooks: false,
      has_plaintext_secret: hasPlainValue(server),
      mcp_summary: { transport, ...address },
    };
    return [{ item, server }];
  });
}

async function folderItem(about: InventoryRecordItem, folder: string): Promise<InstalledItem> {
  // Both are taken out so that they come back below only if they aren't empty.
  const { version, description = '', ...item } = about;
  // Redacted before it is cut: a key cut in half might no longer be recognised, and its first part
  // would show.
  const shown = cutText(redactSecrets(description), MAX_DESCRIPTION);
  // One that is too large to share gives nothing away either.
  const files = await readItemFolder(folder).catch(() => undefined);
  return {
    folder,
    item: {
      ...item,
      ...(version && { version }),
      ...(shown && { description: shown }),
      has_plaintext_secret: files?.hasPlainSecret ?? false,
    },
  };
}

/** Empty when there is none. */
async function readJson(file: string): Promise<Record<string, unknown>> {
  const value = parseJson(await readFile(file, 'utf8').catch(() => ''));
  return isRecord(value) ? value : {};
}
