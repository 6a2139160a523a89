/*
 * Builds the pages that stand in for a site or file that can't be shown. A notice that is a plain
 * word brings its own HTTP status from `texts`; a refusal from forwarding is an object, gets 502
 * and carries a meta tag that a script can read. Both end in `page`, which forbids caching.
 */
import { escapeHtml, htmlPage, type PageOptions } from '../http/html.ts';
import type { Language } from '../operation.ts';
import type { Refusal } from './forward.ts';

/** What a page says in place of a site or file. */
export type Notice = 'unknown' | 'ended' | 'paused' | 'ownerOnly' | Refusal;

/** How the shell page recognises a notice, and what it reports then. */
export const STATUS_META = 'qd-preview-status';

export function noticePage(notice: Notice, language: Language): Response {
  if (typeof notice === 'string') {
    const { status, title, hint } = texts[notice];
    return page(title[language], hint[language], { status, language });
  }
  const { title, hint } = texts[notice.status];
  const policy = notice.status === 'frame_blocked' ? notice.policy : '';
  // The policy comes from the site's own headers, so it is escaped: a double quote in it could
  // otherwise end the attribute. The status is one of two fixed words.
  const meta = `<meta name="${STATUS_META}" content="${notice.status}" data-policy="${escapeHtml(policy)}">`;
  return page(title[language], hint[language], { status: 502, language, top: meta });
}

function page(title: string, hint: string, options: PageOptions): Response {
  const answer = htmlPage(title, `<p>${escapeHtml(hint)}</p>`, options);
  // A stored notice could still show after the server has started or the share has resumed.
  answer.headers.set('cache-control', 'no-store');
  return answer;
}

/**
 * Keyed by the notice's word or the refusal's status, so a new one needs an entry here in both
 * languages. The last two have no status because `noticePage` sets 502 for them.
 */
const texts = {
  unknown: {
    status: 404,
    title: { zh: '这个地址没有内容', en: 'There is nothing at this address' },
    hint: { zh: '请从对话里重新打开预览。', en: 'Open the preview again from the chat.' },
  },
  ended: {
    status: 410,
    title: { zh: '分享已结束', en: 'This share has ended' },
    hint: { zh: '请让分享者重新分享。', en: 'Ask the person who shared it for a new link.' },
  },
  paused: {
    status: 403,
    title: { zh: '分享已暂停', en: 'This share is paused' },
    hint: {
      zh: '请稍后再试，或联系分享者。',
      en: 'Try again later, or ask the person who shared it.',
    },
  },
  ownerOnly: {
    status: 403,
    title: { zh: '只有分享者本人可以打开', en: 'Only the person who shared this can open it' },
    hint: {
      zh: '请使用创建分享时得到的完整链接。',
      en: 'Use the whole link that you got when you shared it.',
    },
  },
  unreachable: {
    title: { zh: '无法连接到开发服务器', en: 'Can’t connect to the dev server' },
    hint: {
      zh: '它可能还没启动或已经停止。启动后刷新这个页面。',
      en: 'It may not be running yet, or it stopped. Start it, then reload this page.',
    },
  },
  frame_blocked: {
    title: { zh: '这个网站不允许嵌入显示', en: 'This site doesn’t allow being embedded' },
    hint: { zh: '请在浏览器中打开。', en: 'Open it in a browser.' },
  },
};
