import { createStore, type Store } from '@qd/core/stores/store.ts';

/** Some screen wants the user to choose a model. */
export interface PickerRequest {
  /** Without one it is about the next task. */
  sessionId?: string;
  /** Why the session is paused. */
  reason?: string;
  /** Higher than that of every earlier request. */
  seq: number;
}

/** Holds the latest request until the picker that it is meant for takes it. */
export interface PickerRequests {
  readonly store: Store<{ request?: PickerRequest }>;
  open: (request: Omit<PickerRequest, 'seq'>) => void;
  /** A request that has replaced the one of that number stays. */
  close: (seq?: number) => void;
}

export function createPickerRequests(): PickerRequests {
  const store = createStore<{ request?: PickerRequest }>({});
  let lastSeq = 0;

  return {
    store,
    open({ sessionId, reason }) {
      lastSeq += 1;
      store.setState({ request: { sessionId, reason, seq: lastSeq } });
    },
    close(seq) {
      const { request } = store.getState();
      if (seq === undefined || request?.seq === seq) store.setState({ request: undefined });
    },
  };
}
