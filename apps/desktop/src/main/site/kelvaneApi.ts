import { randomUUID } from 'node:crypto';
import type { OperationId, ServiceCalls } from '@qd/contracts/calls.ts';
import type { Project } from '@qd/contracts/project.ts';
import { planRequest } from '@qd/core/api/plan.ts';
import type { TransferFailure } from '@qd/core/ipc/records.ts';
import { isRecord, parseJson } from '@qd/core/json.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Partition } from '@qd/shell/partition.ts';
import { tr } from '../i18n.ts';

export interface KelvaneApiOptions {
  apiBase: string;
  fetch: Partition['fetch'];
  /** The user's access token, null when nobody is signed in. `isForced`: a fresh one. */
  token: (isForced: boolean) => Promise<string | null>;
  /** For one attempt. */
  timeoutMs?: number;
}

/** Reads a path of the service and gives the parsed answer. */
export type KelvaneGet = (path: string) => Promise<unknown>;

/** Calls an operation. Fails only for a request that can't be planned. */
export type KelvanePost = <Id extends OperationId>(
  operation: Id,
  request: ServiceCalls[Id]['request'],
) => Promise<{ ok: true; data: Partial<ServiceCalls[Id]['answer']> } | TransferFailure>;

/** The service answered a read with an error. */
export class KelvaneHttpError extends Error {
  override name = 'KelvaneHttpError';
  readonly status: number;

  constructor(status: number) {
    super(`工作台接口返回 HTTP ${status}`);
    this.status = status;
  }
}

const TIMEOUT_MS = 10_000;

const texts = {
  notSignedIn: { zh: '未登录', en: 'Not signed in' },
  signInFirst: { zh: '请先登录', en: 'Please sign in first.' },
} satisfies Record<string, TextPair>;

export function createKelvaneGet(options: KelvaneApiOptions): KelvaneGet {
  return async (path) => {
    const response = await send(options, path, { method: 'GET' });
    if (!response) throw new Error(tr(texts.notSignedIn));
    if (!response.ok) throw new KelvaneHttpError(response.status);
    return response.json();
  };
}

/** What the service knows of a project. */
export async function getProject(get: KelvaneGet, project_id: string): Promise<Partial<Project>> {
  const project = await get(planRequest('project.GetProject', { project_id }).url);
  return isRecord(project) ? project : {};
}

export function createKelvanePost(options: KelvaneApiOptions): KelvanePost {
  return async (operation, request) => {
    const { method, url, body } = planRequest(operation, request);
    // The same key at both attempts, so that the service carries the call out once.
    const headers = { 'content-type': 'application/json', 'idempotency-key': randomUUID() };
    try {
      const response = await send(options, url, { method, headers, body });
      if (!response) {
        return failure(401, { code: 'UNAUTHENTICATED', message: tr(texts.signInFirst) });
      }
      const data = parseJson(await response.text());
      if (!response.ok) return failure(response.status, data);
      return typeof data === 'object' && data !== null ? { ok: true, data } : failure(500, data);
    } catch {
      return failure(0);
    }
  };
}

/** Tries once more with a fresh token when the service refuses the first. Null: not signed in. */
async function send(
  { apiBase, fetch, token, timeoutMs = TIMEOUT_MS }: KelvaneApiOptions,
  path: string,
  request: { method: string; headers?: Record<string, string>; body?: string },
): Promise<Response | null> {
  const attempt = async (isForced: boolean): Promise<Response | null> => {
    const accessToken = await token(isForced);
    if (accessToken === null) return null;
    return fetch(apiBase + path, {
      ...request,
      headers: {
        authorization: `Bearer ${accessToken}`,
        accept: 'application/json',
        ...request.headers,
      },
      signal: AbortSignal.timeout(timeoutMs),
    });
  };

  const first = await attempt(false);
  if (first?.status !== 401) return first;
  await first.body?.cancel();
  return attempt(true);
}

function failure(httpStatus: number, body?: unknown): TransferFailure {
  return { ok: false, failure: { httpStatus, ...(body !== undefined && { body }) } };
}
