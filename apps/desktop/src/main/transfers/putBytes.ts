import http from 'node:http';
import https from 'node:https';
import type { Log } from '../log/fileLog.ts';

/** Bytes on their way to an address that the service has named. */
export interface Put {
  url: string;
  contentType: string;
  size: number;
  chunks: Iterable<Uint8Array> | AsyncIterable<Uint8Array>;
  signal: AbortSignal;
  /** Called with each chunk's length. */
  onSent?: (bytes: number) => void;
  /** For the whole transfer. */
  timeoutMs?: number;
}

export interface PutLimits {
  /** Where bytes may go. */
  origins: readonly string[];
  /** Also to a service on this computer, as in development. */
  allowLoopbackHttp: boolean;
  log: Log;
  /** Without any progress. */
  idleTimeoutMs?: number;
}

const IDLE_TIMEOUT_MS = 60_000;
const LOOPBACK = ['127.0.0.1', 'localhost', '[::1]'];

export function uploadUrlOk(
  url: string,
  { origins, allowLoopbackHttp }: Pick<PutLimits, 'origins' | 'allowLoopbackHttp'>,
): boolean {
  const { protocol, origin, hostname, username, password } = URL.parse(url) ?? {};
  if (!origin || username || password) return false;
  if (protocol === 'https:') return origins.includes(origin);
  return protocol === 'http:' && allowLoopbackHttp && LOOPBACK.includes(hostname!);
}

/**
 * Sends exactly `size` bytes and gives the HTTP status, 0 when the transfer was cancelled or broke
 * off. Follows no redirection, which could lead the file to another origin: `fetch` would.
 */
export async function putBytes(put: Put, limits: PutLimits): Promise<number> {
  if (!uploadUrlOk(put.url, limits)) throw new Error('上传地址不合法');

  const { log } = limits;
  const { size, timeoutMs } = put;
  const deadline = timeoutMs === undefined ? null : AbortSignal.timeout(timeoutMs);
  const signal = deadline ? AbortSignal.any([put.signal, deadline]) : put.signal;
  let sent = 0;

  async function sendBody(request: http.ClientRequest, ended: Promise<unknown>): Promise<void> {
    for await (const chunk of put.chunks) {
      // Once it is written, the next chunk may take its place in memory.
      const written = new Promise((resolve) => request.write(chunk, resolve));
      await Promise.race([written, ended]);
      if (request.destroyed) return;
      sent += chunk.length;
      put.onSent?.(chunk.length);
    }
    // The other side would wait for the rest until the time limit.
    if (sent === size) request.end();
    else request.destroy();
  }

  try {
    if (signal.aborted) return 0;
    const request = startPut(put, signal, limits);
    const answer = statusOf(request);
    await sendBody(request, answer).catch(() => request.destroy());
    const status = await answer;
    return signal.aborted ? 0 : status;
  } catch (error) {
    // Such as a content type that no header can hold.
    log(`[upload] ${String(error)}`);
    return 0;
  } finally {
    if (deadline?.aborted) {
      const seconds = Math.round(timeoutMs! / 1000);
      log(`[upload] 上传超过 ${seconds} 秒仍未完成（已发 ${sent} / ${size} 字节），已中止`);
    }
  }
}

function startPut(
  { url, contentType, size }: Put,
  signal: AbortSignal,
  { log, idleTimeoutMs = IDLE_TIMEOUT_MS }: PutLimits,
): http.ClientRequest {
  const { request } = url.startsWith('https:') ? https : http;
  const headers = { 'content-type': contentType, 'content-length': size };
  const put = request(url, { method: 'PUT', headers, signal, timeout: idleTimeoutMs });
  return put.on('timeout', () => {
    log(`[upload] 连接 ${idleTimeoutMs / 1000} 秒没有进展，已中止`);
    put.destroy();
  });
}

/** 0 without a whole answer. */
function statusOf(request: http.ClientRequest): Promise<number> {
  return new Promise((resolve) => {
    request.on('response', (response) => {
      response.on('end', () => {
        resolve(response.statusCode ?? 0);
        // A refusal may come before the last byte, and the rest isn't wanted then.
        if (!request.writableFinished) request.destroy();
      });
      response.on('error', () => resolve(0));
      response.resume();
    });
    request.on('error', () => resolve(0));
    request.on('close', () => resolve(0));
  });
}
