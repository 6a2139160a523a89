/*
 * Turns the reason code of a failed authorization into a sentence in both languages. The table is
 * private to the module, and callers go through connectorFailure, which takes any string because
 * the reason comes from outside the program. Both the app rows and the GitHub and Gmail dialogs
 * get their wording here, so a changed sentence shows up in toasts and dialogs alike.
 */
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';

/** Why an authorization failed, by the reason that it came back with. Another sentence may follow. */
const connectorFailureTexts = {
  access_denied: { zh: '你在授权页取消了授权。', en: 'You cancelled on the authorization page.' },
  denied: { zh: '对方服务拒绝了这次授权。', en: 'The service declined this authorization.' },
  missing_code: {
    zh: '授权页没有返回授权码。',
    en: 'The authorization page didn’t return a code.',
  },
  invalid_code: { zh: '授权码无效或已过期。', en: 'The authorization code is invalid or expired.' },
  missing_refresh: {
    zh: '对方服务没有授予长期访问权限。请在授权页允许全部权限。',
    en: 'The service didn’t grant lasting access. Allow all permissions on the authorization page.',
  },
  account_mismatch: {
    zh: '已经连接了另一个账号。要换账号，请先断开它。',
    en: 'Another account is already connected. Disconnect it first to switch accounts.',
  },
  upstream_unavailable: {
    zh: '对方服务暂时不可用，请稍后重试。',
    en: 'The service is unavailable right now. Try again later.',
  },
  forbidden: {
    zh: '这个账号不能完成授权。',
    en: 'This account isn’t allowed to complete authorization.',
  },
  not_configured: { zh: '这个连接暂未开放。', en: 'This connection isn’t available yet.' },
  scope_insufficient: {
    zh: '授权时没有勾选所需的权限。',
    en: 'Required permissions weren’t selected during authorization.',
  },
  missing_finish: {
    zh: '授权回调缺少完成凭证，连接没有完成。',
    en: 'The authorization redirect was missing its completion token, so the connection wasn’t finished.',
  },
  finish_rejected: {
    zh: '授权凭证无效或已过期（请用发起连接的账号，在 5 分钟内完成）。',
    en: 'The authorization token is invalid or expired (finish within 5 minutes, with the account that started connecting).',
  },
  finish_failed: {
    zh: '完成连接时出错（网络或服务异常），这次授权没有保存。',
    en: 'Something went wrong finishing the connection (network or service error). This authorization wasn’t saved.',
  },
  invalid_callback: {
    zh: '授权回调不完整，连接没有完成。',
    en: 'The authorization redirect was incomplete, so the connection wasn’t finished.',
  },
  internal: {
    zh: '连接没有完成（服务端出错）。',
    en: 'The connection wasn’t completed (server error).',
  },
} satisfies Record<string, TextPair>;

/**
 * Never comes back empty: 'denied' gives the sentence about the service declining, while a code
 * that the table lacks gives the one under 'internal'. That entry must therefore stay, even if no
 * service sends 'internal' itself. A new reason needs only a new entry with both languages.
 */
export function connectorFailure(reason: string): TextPair {
  return lookUp(connectorFailureTexts, reason) ?? connectorFailureTexts.internal;
}
