import { redirectTo, type Endpoint } from '../http/endpoint.ts';
import { actionPage, escapeHtml, hiddenFields, htmlPage } from '../http/html.ts';
import { isFromOtherSite } from '../http/origins.ts';
import { SAMPLE_USER, userOf } from '../people.ts';
import type { ServiceState } from '../state.ts';
import type { AuthorizationCodes } from './authorizationCodes.ts';

export interface ConsoleOptions {
  state: ServiceState;
  codes: AuthorizationCodes;
}

const CLIENT_ID = 'tolvenar-desktop';

/**
 * The pages that the system browser shows when somebody signs in to the desktop app. They speak
 * both languages, since the app asks for Chinese whatever its own language is.
 */
export function createConsole({ state, codes }: ConsoleOptions): Endpoint {
  function begin({ searchParams: query }: URL, mayDecide: boolean): Response {
    const redirectUri = query.get('redirect_uri') ?? '';
    const challenge = query.get('code_challenge') ?? '';
    const isGood =
      query.get('client_id') === CLIENT_ID &&
      query.get('code_challenge_method') === 'S256' &&
      challenge !== '' &&
      isLoopbackCallback(redirectUri);
    if (!isGood) return htmlPage('这个登录链接不对 This sign-in link isn’t right', '', 400);

    const decision = state.settings.consentAtOnce ? 'continue' : query.get('decision');
    if (!decision || !mayDecide) return consentPage(query);

    const answer = new URL(redirectUri);
    if (decision === 'continue') {
      const { user_id } = userOf(state, query.get('email') ?? undefined);
      const deviceId = query.get('device_id') ?? '';
      answer.searchParams.set(
        'code',
        codes.issue({ userId: user_id, deviceId, redirectUri, challenge }),
      );
    } else {
      answer.searchParams.set('error', 'access_denied');
    }
    answer.searchParams.set('state', query.get('state') ?? '');
    return redirectTo(answer.href);
  }

  /** The form asks this address again, with the decision and an account, known or new. */
  function consentPage(query: URLSearchParams): Response {
    const accounts = [...state.users.values()].map(
      ({ email, display_name }) =>
        `<option value="${escapeHtml(email)}">${escapeHtml(display_name)}</option>`,
    );
    return actionPage(
      '登录桌面应用 Sign in to the desktop app',
      `<p>${escapeHtml(query.get('device_name') ?? '')}</p>
      <form>
        ${hiddenFields(query, ['decision', 'email'])}
        <input name="email" type="email" required value="${SAMPLE_USER.email}" list="accounts"
          aria-label="账号 Account">
        <datalist id="accounts">${accounts.join('')}</datalist>
        <button name="decision" value="continue">继续 Continue</button>
        <button name="decision" value="cancel">取消 Cancel</button>
      </form>`,
    );
  }

  return (request, url) => {
    if (request.method !== 'GET') return undefined;
    switch (url.pathname) {
      case '/console/desktop-auth':
        // A link on another site can't agree in the user's place.
        return begin(url, !isFromOtherSite(request));
      case '/console/desktop-auth/done':
        return url.searchParams.get('result') === 'success'
          ? htmlPage('已登录 You’re signed in', '<p>可以回到应用了 You can go back to the app.</p>')
          : htmlPage(
              '没有登录 You’re not signed in',
              '<p>请在应用里重试 Try again in the app.</p>',
            );
      default:
        return undefined;
    }
  };
}

/** A code must not leave this computer. */
function isLoopbackCallback(address: string): boolean {
  const url = URL.parse(address);
  return url?.protocol === 'http:' && url.hostname === '127.0.0.1';
}
