import { setTimeout as sleep } from 'node:timers/promises';
import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import type { Emit, Params } from '../../protocol.ts';
import { createApi } from '../../signIn.ts';

/** What a scripted part of the program can bring about, as long as one user is signed in. */
export interface Stage {
  api: ApiClient;
  emit: Emit;
  /** What the real program answers. */
  ask: (method: string, params?: Params) => Promise<unknown>;
  changeSession: (session_id: string, fields: Partial<Session>) => Promise<void>;
  changeProject: (project_id: string, fields: object) => Promise<void>;
  /** Goes on by itself, until the user has signed out. */
  play: (scene: (pause: Pause) => Promise<void>) => void;
  end: () => void;
}

export type Pause = (ms: number) => Promise<void>;

export interface StageOptions {
  baseUrl: string;
  token: () => KelvaneToken;
  emit: Emit;
  ask: Stage['ask'];
}

export function openStage({ baseUrl, token, emit, ask }: StageOptions): Stage {
  const ended = new AbortController();
  const { signal } = ended;

  /** The local service lets tests change what only agents and machines change elsewhere. */
  async function flip(name: string, argument: object): Promise<void> {
    const url = `${baseUrl}/dev/v1/switches/${name}`;
    const answer = await fetch(url, { method: 'POST', body: JSON.stringify(argument), signal });
    if (!answer.ok) throw new Error(`${name} answered ${answer.status}`);
  }

  return {
    api: createApi(baseUrl, {
      mode: 'token',
      getToken: async () => token(),
      // The real program asks the host for another one.
      refresh: async () => false,
      onUnauthenticated() {},
    }),
    emit(event, data) {
      if (!signal.aborted) emit(event, data);
    },
    ask,
    changeSession: (session_id, fields) => flip('updateSession', { session_id, fields }),
    changeProject: (project_id, fields) => flip('updateProject', { project_id, fields }),
    play(scene) {
      scene((ms) => sleep(ms, undefined, { ref: false, signal })).catch((error: unknown) => {
        if (!signal.aborted) console.error(error);
      });
    },
    end: () => ended.abort(),
  };
}

/** The code behind a word such as `#move-sync_failed`. Codes are in capitals, reasons aren't. */
export function codeIn(text: string | undefined, scene: string): string | undefined {
  const word = new RegExp(`#${scene}-(\\w+)`).exec(text ?? '')?.[1];
  return word === undefined || REASONS.has(word) ? word : word.toUpperCase();
}

const REASONS: ReadonlySet<string> = new Set(['another_local_run', 'never', 'early']);
