import { createOrder } from '@qd/core/inOrder.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import type { TimerHandle } from '@qd/core/runtime.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import type { Log } from '../log/fileLog.ts';
import { timers } from '../timers.ts';
import type { Connection } from './connection.ts';
import { briefError, HelperError } from './error.ts';

export interface TokenPushOptions {
  connection: Connection;
  /** Null: nobody is signed in. A failure passes, and never means that. */
  token: (isForced: boolean) => Promise<KelvaneToken | null>;
  /** The program has this user's token now; null: none. */
  onUser: (userId: string | null) => void;
  /** A token has arrived after the program had to do without. */
  onRecovered: () => void;
  log: Log;
}

/** Keeps one process supplied with the user's token. */
export interface TokenPush {
  /**
   * Call it when the program takes tokens; nothing is sent before. Resolves when it has the present
   * one, or a further attempt is planned.
   */
  start: () => Promise<void>;
  /** Call it at every sign-in and sign-out. */
  authChanged: () => void;
  /** The program can't use the token that it has. */
  replace: () => void;
  end: () => void;
}

const TOKEN_TIMEOUT_MS = 60_000;
const TOKEN_RETRY_MS = [5000, 15_000, 30_000, 60_000];
const REFRESH_AHEAD_MS = 45_000;
const MIN_REFRESH_MS = 30_000;
const MAX_REFRESH_MS = 86_400_000;

export function createTokenPush(options: TokenPushOptions): TokenPush {
  const { connection, onUser, onRecovered, log } = options;
  const inOrder = createOrder();
  let handedOver: string | null = null;
  let isStarted = false;
  let needsNew = false;
  let failures = 0;
  let timer: TimerHandle | undefined;
  let isEnded = false;

  async function push(): Promise<void> {
    if (isStarted) await inOrder(pushNow);
  }

  function plan(delayMs: number): void {
    timers.clearTimeout(timer);
    if (!isEnded && connection.isOpen) timer = timers.setTimeout(() => void push(), delayMs);
  }

  async function pushNow(): Promise<void> {
    if (isEnded || !connection.isOpen) return;
    // Asked for again while this push is under way, it takes another one.
    const isForced = needsNew;
    needsNew = false;
    let action = '取令牌失败，稍后重试';
    try {
      const token = await withTimeout(
        timers,
        options.token(isForced),
        TOKEN_TIMEOUT_MS,
        () => new HelperError('TOKEN_TIMEOUT', `取令牌超过 ${TOKEN_TIMEOUT_MS / 1000} 秒`),
      );
      if (isEnded || !connection.isOpen) return;
      action = '交令牌失败';
      if (token) await handOver(token, isForced);
      else await clear();
    } catch (error) {
      needsNew ||= isForced;
      log(`[helper] ${action}：${briefError(error)}`);
      plan(TOKEN_RETRY_MS[failures] ?? TOKEN_RETRY_MS.at(-1)!);
      failures += 1;
    }
  }

  async function handOver(token: KelvaneToken, isForced: boolean): Promise<void> {
    const { access_token, expires_at, user_id } = token;
    const isKnown = access_token === handedOver && !isForced;
    if (!isKnown) await connection.request('auth.set', { access_token, expires_at, user_id });
    const untilRefresh = expires_at - Date.now() - REFRESH_AHEAD_MS;
    plan(Math.max(MIN_REFRESH_MS, Math.min(untilRefresh, MAX_REFRESH_MS)));
    if (isKnown) return;

    handedOver = access_token;
    if (failures > 0 || isForced) onRecovered();
    failures = 0;
    onUser(user_id);
  }

  async function clear(): Promise<void> {
    timers.clearTimeout(timer);
    failures = 0;
    needsNew = false;
    onUser(null);
    if (handedOver !== null) await connection.request('auth.clear');
    handedOver = null;
  }

  return {
    start() {
      isStarted = true;
      return push();
    },
    authChanged: () => void push(),
    replace() {
      needsNew = true;
      void push();
    },
    end() {
      isEnded = true;
      timers.clearTimeout(timer);
    },
  };
}
