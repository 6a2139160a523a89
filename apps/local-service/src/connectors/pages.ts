/*
 * Builds the pages a user sees while allowing access to an account: the question, its result, and
 * a notice for an expired attempt. Texts are picked by language from one table, and signInPage
 * wraps them into a response. The result page either leads back into the app through a link or
 * tells the app's open tabs over a broadcast channel.
 */
import { CONNECTOR_CHANNEL, type ConnectorOutcome } from '@qd/contracts/connector.ts';
import { escapeHtml, signInPage } from '../http/html.ts';
import type { Language } from '../operation.ts';
import type { Connector } from './catalog.ts';

export interface ConsentPageOptions {
  /** Goes back with the decision. */
  attempt: string;
  /** The service whose account it is. */
  name: string;
  /** Whose agents get the access. */
  email: string;
  /** The account that is offered first. */
  account: string;
  /** Reading may be refused while sending is allowed. */
  canRefuseReading: boolean;
}

/**
 * The form has neither action nor method, so the browser sends it as a GET to the page's own
 * address, with `attempt`, `account` and the pressed button's `decision` as the query. The
 * `sending` button appears only where reading can be refused.
 */
export function consentPage(options: ConsentPageOptions, language: Language): Response {
  // `formnovalidate` on the decline button lets the user refuse even with the required account
  // field empty.
  const { attempt, name, email, account, canRefuseReading } = options;
  const { connect, forWhom, accountOf, allow, allowSending, decline } = texts;
  return signInPage(
    connect[language](name),
    `<p>${escapeHtml(forWhom[language](email))}</p>
    <form>
      <input type="hidden" name="attempt" value="${escapeHtml(attempt)}">
      <input name="account" required value="${escapeHtml(account)}"
        aria-label="${accountOf[language](name)}">
      <button name="decision" value="allow">${allow[language]}</button>
      ${canRefuseReading ? `<button name="decision" value="sending">${allowSending[language]}</button>` : ''}
      <button class="quiet" name="decision" value="decline" formnovalidate>${decline[language]}</button>
    </form>`,
    { language },
  );
}

/**
 * Each value is a key of both `outcomes` and `texts`, so a new result needs an entry in each.
 */
export type ConsentResult = 'connected' | 'allowed' | 'declined' | 'otherAccount';

/** What the app hears of each result. One that is only allowed has yet to be finished there. */
export const outcomes = {
  connected: { status: 'connected' },
  allowed: undefined,
  declined: { status: 'error', reason: 'access_denied' },
  otherAccount: { status: 'error', reason: 'account_mismatch' },
} as const satisfies Record<ConsentResult, object | undefined>;

export interface ResultPageOptions {
  result: ConsentResult;
  connector: Pick<Connector, 'provider' | 'name'>;
  /** The app's tabs in this browser hear of it without one. */
  appLink?: string;
}

/** The page that stays behind. With a link it opens the app by itself, where the browser lets it. */
export function resultPage(options: ResultPageOptions, language: Language): Response {
  // The two ways exclude each other: with a link nothing is broadcast, and without one the page
  // stays open with a hint.
  const { result, connector, appLink } = options;
  const { provider, name } = connector;
  // For `connected` and the provider 'github' this gives { provider: 'github', status: 'connected'
  // }. For `allowed` it stays undefined, as there is no final outcome yet.
  const news: ConnectorOutcome | undefined = outcomes[result] && { provider, ...outcomes[result] };
  const link = appLink && escapeHtml(appLink);
  // Another connected account has to be disconnected first, so that result gets advice instead of
  // the note that the page can be closed. The hint shows only without a link.
  const hint = result === 'otherAccount' ? texts.disconnectFirst : texts.close;
  return signInPage(
    texts[result][language](name),
    link
      ? `<meta http-equiv="refresh" content="0;url=${link}">
        <p><a href="${link}">${texts.openApp[language]}</a></p>`
      : `<p>${hint[language]}</p>
        <script>
          new BroadcastChannel('${CONNECTOR_CHANNEL}').postMessage(${JSON.stringify(news)});
        </script>`,
    { language },
  );
}

/**
 * Answers with status 400, and offers no form, because a new attempt has to begin in the app.
 */
export function expiredPage(language: Language): Response {
  const { expired, startAgain } = texts;
  return signInPage(expired[language], `<p>${startAgain[language]}</p>`, { status: 400, language });
}

/**
 * Stands below the functions that use it, which works because they read it only when called, after
 * the module has loaded. Entries that mention a service or an address are functions, since the
 * word order differs between the languages.
 */
const texts = {
  connect: { zh: (name: string) => `连接 ${name}`, en: (name: string) => `Connect ${name}` },
  forWhom: {
    zh: (email: string) => `${email} 的 Agent 将可以使用这个账号。`,
    en: (email: string) => `The agents of ${email} will be able to use this account.`,
  },
  accountOf: { zh: (name: string) => `${name} 账号`, en: (name: string) => `${name} account` },
  allow: { zh: '允许', en: 'Allow' },
  allowSending: { zh: '仅允许发送', en: 'Allow sending only' },
  decline: { zh: '拒绝', en: 'Decline' },

  connected: { zh: (name: string) => `已连接 ${name}`, en: (name: string) => `Connected ${name}` },
  allowed: {
    zh: (name: string) => `已允许使用 ${name}`,
    en: (name: string) => `Access to ${name} allowed`,
  },
  declined: {
    zh: (name: string) => `没有连接 ${name}`,
    en: (name: string) => `${name} isn’t connected`,
  },
  otherAccount: {
    zh: (name: string) => `已经连接了另一个 ${name} 账号`,
    en: (name: string) => `Another ${name} account is connected`,
  },
  openApp: { zh: '打开应用', en: 'Open the app' },
  close: { zh: '可以关闭这个页面了。', en: 'You can close this page.' },
  disconnectFirst: {
    zh: '要换账号，请先在应用里断开它。',
    en: 'To switch accounts, disconnect it in the app first.',
  },
  expired: { zh: '这个授权页已过期', en: 'This page has expired' },
  startAgain: { zh: '请在应用里重新开始。', en: 'Start again in the app.' },
};
