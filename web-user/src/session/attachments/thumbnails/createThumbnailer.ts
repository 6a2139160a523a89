import type { ThumbReply, ThumbRequest } from './drawThumbnail.ts';

export interface Thumbnailer {
  /** An address of a small picture, or of the picture itself when none can be made. Never fails. */
  thumb: (picture: Blob) => Promise<string>;
  /** The picture as JPEG; undefined when this browser can't read it. Never fails. */
  convert: (picture: Blob) => Promise<Blob | undefined>;
  /** Stops the worker for good. */
  dispose: () => void;
}

export type ThumbWorker = Pick<Worker, 'postMessage' | 'terminate' | 'addEventListener'>;

export interface ThumbnailerOptions {
  /** Starts the worker. It may fail, or return nothing where the page can't have one. */
  worker?: () => ThumbWorker | undefined;
  /** The longest side of a thumbnail, in pixels. */
  max?: number;
  timeoutMs?: number;
}

const CONVERTED_SIDE = 4096;
const CONVERT_TIMEOUT_MS = 20_000;

/** Gets pictures drawn by a worker, which starts with the first of them. */
export function createThumbnailer({
  worker: start = startThumbWorker,
  max = 320,
  timeoutMs = 8000,
}: ThumbnailerOptions = {}): Thumbnailer {
  const waiting = new Map<number, (blob?: Blob) => void>();
  let worker: ThumbWorker | undefined;
  let isDead = false;
  let lastId = 0;

  function dispose(): void {
    isDead = true;
    worker?.terminate();
    // oxlint-disable-next-line unicorn/no-useless-spread -- the list changes while it is walked
    for (const settle of [...waiting.values()]) settle();
  }

  function running(): ThumbWorker | undefined {
    if (isDead || worker) return isDead ? undefined : worker;
    try {
      worker = start();
    } catch {
      // A page that may not start workers shows the pictures themselves.
    }
    isDead = worker === undefined;
    worker?.addEventListener('message', (event) => {
      const reply = (event as MessageEvent<ThumbReply>).data;
      waiting.get(reply.id)?.('blob' in reply ? reply.blob : undefined);
    });
    worker?.addEventListener('error', dispose);
    return worker;
  }

  function draw(request: Omit<ThumbRequest, 'id'>, limitMs: number): Promise<Blob | undefined> {
    const target = running();
    if (!target) return Promise.resolve(undefined);
    lastId += 1;
    const id = lastId;
    return new Promise((resolve) => {
      const settle = (blob?: Blob) => {
        clearTimeout(timer);
        waiting.delete(id);
        resolve(blob);
      };
      const timer = setTimeout(settle, limitMs);
      waiting.set(id, settle);
      target.postMessage({ id, ...request });
    });
  }

  return {
    thumb: async (blob) => URL.createObjectURL((await draw({ blob, max }, timeoutMs)) ?? blob),
    convert: (blob) =>
      draw(
        { blob, max: CONVERTED_SIDE, type: 'image/jpeg' },
        Math.max(timeoutMs, CONVERT_TIMEOUT_MS),
      ),
    dispose,
  };
}

let shared: Thumbnailer | undefined;

/** The page's own, for as long as the page lives. */
export function sharedThumbnailer(): Thumbnailer {
  shared ??= createThumbnailer();
  return shared;
}

function startThumbWorker(): Worker | undefined {
  if (typeof Worker === 'undefined' || typeof OffscreenCanvas === 'undefined') return undefined;
  return new Worker(new URL('./thumb.worker.ts', import.meta.url), {
    type: 'module',
    name: 'qd-thumb',
  });
}
