import { isRecord } from '@qd/core/json.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { tr } from '../../i18n.ts';
import { displayPath, displayText } from '../display.ts';

/** This computer's policy as the program tells it, or a change to it. Nothing in it is certain. */
export type Policy = Record<string, unknown>;

export const scopeTexts: Readonly<Record<string, TextPair>> = {
  project: { zh: '仅项目目录', en: 'Project folders' },
  custom: { zh: '指定目录', en: 'Selected folders' },
  global: { zh: '整台电脑', en: 'Entire computer' },
};

export const sensitiveTexts: Readonly<Record<string, TextPair>> = {
  confirm: { zh: '每次询问', en: 'Ask each time' },
  deny: { zh: '禁止访问', en: 'Block access' },
  allow: { zh: '允许访问', en: 'Allow access' },
};

export const policyTexts = {
  scope: { zh: '访问范围', en: 'Access scope' },
  permissionCap: { zh: '权限上限', en: 'Permission limit' },
  secrets: { zh: '可下发的密钥', en: 'Allowed secrets' },
} satisfies Record<string, TextPair>;

const texts = {
  keyValue: { zh: '{key}：{value}', en: '{key}: {value}' },
  morePaths: { zh: '…等 {count} 处', en: '…{count} in total' },
  separator: { zh: '、', en: ', ' },
  moreVariables: { zh: ' 等 {count} 个', en: ', {count} in total' },
} satisfies Record<string, TextPair>;

const LISTED = 5;

/** The table's text for a key from outside, or else the key itself. */
export function label(table: Readonly<Record<string, TextPair>>, key: unknown): string {
  const text = lookUp(table, key);
  return text ? tr(text) : displayText(key, '?');
}

export function kv(key: TextPair, value: string): string {
  return tr(texts.keyValue, { key: tr(key), value });
}

/** The first few paths, each on a line of its own, and how many there are. */
export function pathLines(paths: readonly unknown[]): string {
  const lines = paths.slice(0, LISTED).map((path) => displayPath(path));
  if (paths.length > LISTED) lines.push(tr(texts.morePaths, { count: paths.length }));
  return lines.map((line) => `  ${line}`).join('\n');
}

/** The first few variables with their values, and how many there are. */
export function envText(pairs: readonly [name: string, value: unknown][]): string {
  const shown = pairs.slice(0, LISTED).map(([name, value]) => {
    const text = typeof value === 'string' ? value : JSON.stringify(value);
    return `${displayText(name, name, 64)}=${displayPath(text, 60)}`;
  });
  const more = pairs.length > LISTED ? tr(texts.moreVariables, { count: pairs.length }) : '';
  return shown.join(tr(texts.separator)) + more;
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function entriesOf(value: unknown): [name: string, value: unknown][] {
  return Object.entries(isRecord(value) ? value : {});
}
