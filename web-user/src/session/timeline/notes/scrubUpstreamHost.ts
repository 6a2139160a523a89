import type { Language } from '@qd/core/text.ts';
import { currentLang } from '#kit/text/language.ts';
import { timelineTexts } from '../timelineTexts.ts';

export interface ErrorText {
  text: string;
  /** What the model's service answered. */
  detail?: string;
}

// The service writes its errors in Chinese, whatever the interface speaks.
const RESPONSE = '，响应：';
/** No host name is longer, which keeps the search short in a text without blanks. */
const HOST = String.raw`[^\s，,（()）：:]{1,253}?`;
const HOST_RETURNED = new RegExp(String.raw`上游\s*(${HOST})\s*返回`, 'g');
const HOST_AT_END = new RegExp(String.raw`[，,]\s*上游\s*(${HOST})(?=[）)]|$)`, 'g');

/** Makes an error of the service readable: without its hosts, and with the answer apart. */
export function scrubUpstreamHost(text: string, language: Language = currentLang()): ErrorText {
  const { message, response } = splitResponse(text.trim());
  const hosts = new Set<string>();
  const without = (replacement: string) => (_match: string, host: string) => {
    if (host.includes('.')) hosts.add(host);
    return replacement;
  };

  const shown = message
    .replace(HOST_RETURNED, without('上游返回'))
    .replace(HOST_AT_END, without(''));
  if (response === '') return { text: shown };

  let detail = response;
  for (const host of hosts) detail = detail.replaceAll(host, timelineTexts.upstream[language]);
  return { text: shown, detail };
}

function splitResponse(text: string): { message: string; response: string } {
  const from = text.indexOf(RESPONSE);
  const to = text.lastIndexOf('）');
  if (from === -1 || to < from) return { message: text, response: '' };
  return {
    message: text.slice(0, from) + text.slice(to),
    response: text.slice(from + RESPONSE.length, to).trim(),
  };
}
