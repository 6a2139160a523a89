import { languageOf } from '../http/answers.ts';
import { redirectTo, type Endpoint } from '../http/endpoint.ts';
import { escapeHtml, hiddenFields, signInPage } from '../http/html.ts';
import { isFromOtherPage } from '../http/origins.ts';
import type { Language } from '../operation.ts';
import { SAMPLE_USER, userOf } from '../people.ts';
import type { ServiceState } from '../state.ts';
import { ACCESS_COOKIE, cookieOf } from './authentication.ts';
import type { SignIns } from './signIns.ts';
import { signInTexts } from './signInTexts.ts';

export interface CookieSessionOptions {
  state: ServiceState;
  signIns: SignIns;
}

/** Outlives the access token and fetches the next one. */
const REFRESH_COOKIE = '__Host-qd_rt';
const REFRESH_LIFETIME_S = 30 * 24 * 3600;

/** Sign-in of the browser version: all of it lives in cookies that pages can't read. */
export function createCookieSession({ state, signIns }: CookieSessionOptions): Endpoint {
  function login({ searchParams: query, origin }: URL): Response {
    const returnTo = URL.parse(query.get('return_to') ?? '/', origin);
    // Only ever back to the own pages: the address comes from a link that anybody can write.
    const target = returnTo?.origin === origin ? returnTo : new URL('/', origin);
    const { loginError } = state.settings;
    if (loginError) {
      target.searchParams.set('login_error', loginError);
      return redirectTo(target.href);
    }

    const signIn = signIns.start(userOf(state, query.get('email') ?? undefined).user_id);
    const { access_token, expires_in } = signIns.issueToken(signIn, 'kelvane');
    const answer = redirectTo(target.href);
    setCookie(answer, ACCESS_COOKIE, access_token, expires_in);
    setCookie(answer, REFRESH_COOKIE, signIns.issueRefreshToken(signIn), REFRESH_LIFETIME_S);
    return answer;
  }

  /** A link on another site could sign the user in to an account of its author. */
  function confirmPage({ searchParams: query }: URL, language: Language): Response {
    const { signIn, proceed } = signInTexts;
    return signInPage(
      signIn[language],
      `<p>${escapeHtml(query.get('email') ?? SAMPLE_USER.email)}</p>
      <form>${hiddenFields(query)}<button>${proceed[language]}</button></form>`,
      { language },
    );
  }

  /** Keeps the refresh token: all tabs share it, and two of them may refresh at once. */
  function refresh({ headers }: Request): Response {
    const signIn = signIns.ofRefreshToken(cookieOf(headers, REFRESH_COOKIE) ?? '');
    if (!signIn) return Response.json({ authenticated: false }, { status: 401 });

    const { access_token, expires_in } = signIns.issueToken(signIn, 'kelvane');
    const answer = Response.json(sessionOf(access_token));
    setCookie(answer, ACCESS_COOKIE, access_token, expires_in);
    return answer;
  }

  function logout({ headers }: Request): Response {
    const signIn = signIns.ofRefreshToken(cookieOf(headers, REFRESH_COOKIE) ?? '');
    if (signIn) signIns.end(signIn);
    const answer = Response.json({ authenticated: false });
    setCookie(answer, ACCESS_COOKIE, '', 0);
    setCookie(answer, REFRESH_COOKIE, '', 0);
    return answer;
  }

  /** What the page may know of its sign-in. */
  function sessionOf(accessToken = ''): object {
    const valid = signIns.readToken(accessToken, 'kelvane');
    const user = valid && state.users.get(valid.signIn.user_id);
    if (!user) return { authenticated: false };
    return {
      authenticated: true,
      user: { user_id: user.user_id, display_name: user.display_name },
      access_expires_at: new Date(valid.expiresAt).toISOString(),
    };
  }

  return (request, url) => {
    switch (`${request.method} ${url.pathname}`) {
      case 'GET /auth/v1/tolvenar/login':
        return isFromOtherPage(request)
          ? confirmPage(url, languageOf(request.headers))
          : login(url);
      case 'GET /auth/v1/session':
        return Response.json(sessionOf(cookieOf(request.headers, ACCESS_COOKIE)));
      case 'POST /auth/v1/refresh':
        return refresh(request);
      case 'POST /auth/v1/logout':
        return logout(request);
      default:
        return undefined;
    }
  };
}

function setCookie(answer: Response, name: string, value: string, maxAgeS: number): void {
  answer.headers.append(
    'set-cookie',
    `${name}=${value}; Max-Age=${maxAgeS}; Path=/; Secure; HttpOnly; SameSite=Lax`,
  );
}
