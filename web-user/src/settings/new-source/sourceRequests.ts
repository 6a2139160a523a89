import type { CommandPayloads } from '@qd/core/commands/topics.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';

/** Somebody wants a new source of models without leaving their page. */
export interface SourceRequest {
  readonly id: number;
  readonly kind: 'sub' | 'key';
  /** There is a new source. */
  readonly onDone?: () => void;
  /** The dialog is gone, however it went. */
  readonly closed: () => void;
}

/** The one request at a time. A newer one takes the place of the one before. */
export interface SourceRequests {
  readonly store: Store<{ request: SourceRequest | undefined }>;
  /** Settles when the dialog is gone. */
  open: (wish: CommandPayloads['settings.addModelSource']) => Promise<void>;
  close: (request: SourceRequest) => void;
  /** Closes a request that has brought a new source. */
  finish: (request: SourceRequest) => void;
}

export function createSourceRequests(): SourceRequests {
  const store = createStore<{ request: SourceRequest | undefined }>({ request: undefined });
  const isOpen = (request: SourceRequest) => store.getState().request === request;
  let lastId = 0;

  function close(request: SourceRequest): void {
    if (!isOpen(request)) return;
    store.setState({ request: undefined });
    request.closed();
  }

  return {
    store,
    open({ kind, onDone }) {
      const { request: earlier } = store.getState();
      if (earlier) close(earlier);
      lastId += 1;
      const id = lastId;
      return new Promise((closed) => store.setState({ request: { id, kind, onDone, closed } }));
    },
    close,
    finish(request) {
      if (isOpen(request)) request.onDone?.();
      close(request);
    },
  };
}
