import type { TimerHandle } from '@qd/core/runtime.ts';
import type { helperRegistration } from './helperRegistration.ts';
import type { Log } from '../log/fileLog.ts';
import { timers } from '../timers.ts';
import type { Connection } from './connection.ts';

export interface RegistrationOptions {
  connection: Connection;
  memory: ReturnType<typeof helperRegistration>;
  /** What a registration holds for: this app, this device and this user. */
  keyOf: (userId: string) => string;
  log: Log;
}

/** Has one process register this computer as the user's device. */
export interface Registration {
  /** Call it with the user whose token the program has; null: nobody's. */
  follow: (userId: string | null) => void;
}

interface Attempts {
  userId: string;
  failures: number;
}

const REGISTER_RETRY_MS = [5000, 15_000, 30_000, 60_000];
/** Trying again would change nothing. */
const REGISTER_FINAL = new Set<unknown>(['CONFLICT', 'SIGNED_OUT', 'INVALID_ARGUMENT']);

export function createRegistration(options: RegistrationOptions): Registration {
  const { connection, memory, keyOf, log } = options;
  let current: Attempts | null = null;
  let timer: TimerHandle | undefined;

  async function register(own: Attempts): Promise<void> {
    const key = keyOf(own.userId);
    const refresh = (await memory.load().catch(() => undefined)) !== key;
    if (current !== own) return;
    try {
      await connection.request('devices.register', { refresh });
    } catch (error) {
      if (current !== own) return;
      const { code } = error as { code?: string };
      log(`[helper] devices.register 失败：${code ?? 'unknown'}`);
      const delayMs = REGISTER_RETRY_MS[own.failures];
      if (REGISTER_FINAL.has(code) || delayMs === undefined) return;
      own.failures += 1;
      timer = timers.setTimeout(() => void register(own), delayMs);
      return;
    }
    // At worst the next start refreshes it once more.
    if (current === own && refresh) await memory.save(key).catch(() => {});
  }

  return {
    follow(userId) {
      if (userId === (current?.userId ?? null)) return;
      timers.clearTimeout(timer);
      current = userId === null ? null : { userId, failures: 0 };
      if (current) void register(current);
    },
  };
}
