import type { SlashCommand } from '@qd/contracts/slashCommand.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';

/** Commands by where they come from, in display order. Those from elsewhere aren't shown. */
const SOURCES = [
  {
    source: 'exec_machine',
    label: { zh: '来源设备 · 仅此设备', en: 'Source device · Device only' },
  },
  { source: 'cloud', label: { zh: '云端共享', en: 'Workspace shared' } },
  { source: 'project', label: { zh: '项目', en: 'Project' } },
  { source: 'builtin', label: { zh: '内置', en: 'Built-in' } },
] as const satisfies { source: string; label: TextPair }[];

const UNAVAILABLE: TextPair = { zh: '当前不可用', en: 'Unavailable right now' };
const WITHOUT_TEXT: TextPair = {
  zh: '会话启动后才能看到它的命令',
  en: 'Its commands show up once the chat starts',
};
const reasonTexts: Readonly<Record<string, TextPair>> = {
  version_incompatible: {
    zh: '当前 Agent 版本不兼容',
    en: 'Not compatible with this agent version',
  },
  ops_disabled: { zh: '已被平台停用', en: 'Disabled by the platform' },
  harness_unsupported: { zh: '当前 Agent 不支持', en: 'Not supported by this agent' },
  hooks_unsupported: {
    zh: '含 hooks，当前 Agent 不支持',
    en: 'Has hooks, which this agent doesn’t support',
  },
  package_missing: { zh: '安装包缺失', en: 'Package missing' },
  agent_skills_unsupported: {
    zh: '当前 Agent 不支持通用 Skill',
    en: 'This agent doesn’t support general skills',
  },
  family_mismatch: { zh: '只适用于 Claude Code', en: 'Claude Code only' },
  source_offline: { zh: '来源机器不在线', en: 'Source machine is offline' },
  interactive_unattended: {
    zh: '需要有人在来源机器前操作',
    en: 'Needs someone at the source machine',
  },
  strict_local: {
    zh: '来源机器设置了只在本机使用',
    en: 'The source machine keeps it local only',
  },
  hooks_cross_machine: {
    zh: '带 hooks，不能跨机器使用',
    en: 'Has hooks, so it can’t be used across machines',
  },
  mcp_bridge_pending: {
    zh: 'MCP 跨机器桥接尚未开启',
    en: 'Cross-machine MCP bridging isn’t on yet',
  },
  secret_not_allowed: {
    zh: '用到的密钥不在允许名单里',
    en: 'Uses a secret that isn’t on the allow list',
  },
  shadowed: { zh: '被同名项覆盖', en: 'Overridden by an item with the same name' },
  mcp_host_unavailable: {
    zh: 'MCP 的运行机器不可用',
    en: 'The machine running this MCP is unavailable',
  },
  machine_item_not_local_exec: {
    zh: '选择来源设备执行后可用',
    en: 'Choose the source device to use this command',
  },
};

export interface SlashGroup {
  source: string;
  label: TextPair;
  commands: readonly SlashCommand[];
}

/** What the user has typed of a command's name. Undefined where the text begins with no slash. */
export function slashQueryAt(text: string, caret: number): string | undefined {
  return /^\/(\S*)$/.exec(text.slice(0, caret))?.[1];
}

export function isSelectable({ available, insert_text }: SlashCommand): boolean {
  return available === true && Boolean(insert_text);
}

/** The commands that match, those whose name begins like the query first. */
export function filterSlashCommands(
  commands: readonly SlashCommand[],
  query: string,
): readonly SlashCommand[] {
  if (query === '') return commands;
  const wanted = query.toLowerCase();
  const matching = commands.filter(({ name, description = '' }) =>
    `${name} ${description}`.toLowerCase().includes(wanted),
  );
  const beginsLikeIt = ({ name }: SlashCommand) => name.toLowerCase().startsWith(wanted);
  return [
    ...matching.filter(beginsLikeIt),
    ...matching.filter((command) => !beginsLikeIt(command)),
  ];
}

/** The commands by source. What can be chosen comes first, among the sources and within each. */
export function groupSlashCommands(commands: readonly SlashCommand[]): readonly SlashGroup[] {
  const groups = SOURCES.map(({ source, label }) => {
    const own = commands.filter((command) => command.source === source);
    return { source, label, commands: usableFirst(own, isSelectable) };
  });
  return usableFirst(
    groups.filter((group) => group.commands.length > 0),
    (group) => group.commands.some(isSelectable),
  );
}

function usableFirst<Item>(items: readonly Item[], isUsable: (item: Item) => boolean): Item[] {
  return [...items.filter(isUsable), ...items.filter((item) => !isUsable(item))];
}

/** Puts the command in the place of what was typed of it. */
export function applySlashCommand(
  text: string,
  caret: number,
  { insert_text = '' }: SlashCommand,
): { text: string; caret: number } {
  return { text: insert_text + text.slice(caret), caret: insert_text.length };
}

/** Why a command can't be chosen. */
export function unselectableReason(command: SlashCommand): TextPair | undefined {
  if (isSelectable(command)) return undefined;
  if (command.available) return WITHOUT_TEXT;
  return lookUp(reasonTexts, command.unavailable_reason) ?? UNAVAILABLE;
}
