import type { IncomingHttpHeaders } from 'node:http';
import { readJwt, signJwt } from '../signIn/jwt.ts';
import type { ServiceState } from '../state.ts';
import { previewKey } from './previewNames.ts';

interface Mark {
  aud: 'preview';
  user_id: string;
  /** In seconds. */
  exp: number;
}

export type OwnerMarks = ReturnType<typeof createOwnerMarks>;

/** The query parameter of a mark, and the cookie that takes its place. */
const NAME = '__qd_preview';
/** As long as a share can last. */
const LIFETIME_S = 30 * 24 * 60 * 60;

/**
 * Links that the service gives a user are marked as theirs. What somebody shares with nobody else
 * opens with such a mark alone.
 */
export function createOwnerMarks(state: ServiceState) {
  const key = previewKey(state);
  const nowS = () => Math.floor(state.now() / 1000);

  return {
    issue: (userId: string): string =>
      signJwt({ aud: 'preview', user_id: userId, exp: nowS() + LIFETIME_S } satisfies Mark, key),
    /** Whose mark it is; undefined for a forged or old one. */
    userOf(mark: string): string | undefined {
      const claims = readJwt(mark, key) as Mark | undefined;
      return claims?.aud === 'preview' && claims.exp > nowS() ? claims.user_id : undefined;
    },
  };
}

export function withMark(address: string, mark: string): string {
  const url = new URL(address);
  url.search = `${url.search}${url.search ? '&' : '?'}${NAME}=${mark}`;
  return url.href;
}

const QUERY_MARK = new RegExp(`([?&])${NAME}=([^&]*)&?`);

/** The mark in a request's path, and the path without it. */
export function takeMark(path: string): { mark: string; path: string } | undefined {
  const mark = QUERY_MARK.exec(path)?.[2];
  if (mark === undefined) return undefined;
  const rest = path.replace(QUERY_MARK, '$1').replace(/[?&]$/, '');
  // Two slashes would name another host.
  return { mark, path: rest.replace(/^[/\\]+/, '/') };
}

export function markCookie(mark: string): string {
  return `${NAME}=${mark}; Path=/; Max-Age=${LIFETIME_S}; HttpOnly; SameSite=Lax`;
}

/** The mark among the cookies, and the others: a site never sees it. */
export function splitCookies({ cookie = '' }: IncomingHttpHeaders): {
  mark?: string;
  others: string;
} {
  const pairs = cookie.split(/;\s*/).filter(Boolean);
  const own = pairs.find((pair) => pair.startsWith(`${NAME}=`));
  const others = pairs.filter((pair) => pair !== own).join('; ');
  return { mark: own?.slice(NAME.length + 1), others };
}
