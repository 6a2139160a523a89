import type { MachinePolicy } from '@qd/contracts/machine.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import { mergePolicyAnswer } from './policyRules.ts';

/** Says what to set, from the policy as it is when the change has its turn. */
export type PolicyChange = (policy: MachinePolicy) => MachinePolicy;

export interface PolicyState {
  /** With every change that is under way. Unset until it is known. */
  policy: MachinePolicy | undefined;
}

export interface PolicyEditor extends Pick<Store<PolicyState>, 'getState' | 'subscribe'> {
  /** The policy as the service has it. */
  setStored: (policy: MachinePolicy) => void;
  /** Fails, and takes the change back, when it isn't stored. */
  save: (change: PolicyChange) => Promise<void>;
}

export interface PolicyEditorOptions {
  send: (fields: MachinePolicy) => Promise<unknown>;
  onSaved: (policy: MachinePolicy) => void;
}

/**
 * Changes a policy. Each change shows at once and is stored in its turn: lists are sent whole, and the
 * host asks one question at a time.
 */
export function createPolicyEditor({ send, onSaved }: PolicyEditorOptions): PolicyEditor {
  const store = createStore<PolicyState>({ policy: undefined });
  let stored: MachinePolicy | undefined;
  let waiting: readonly PolicyChange[] = [];
  let lastSave: Promise<unknown> = Promise.resolve();

  function show(): void {
    const policy =
      stored && waiting.reduce((known, change) => ({ ...known, ...change(known) }), stored);
    store.setState({ policy });
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    setStored(policy) {
      stored = policy;
      show();
    },
    save(change) {
      waiting = [...waiting, change];
      show();
      const save = lastSave.then(async () => {
        try {
          const before = stored ?? {};
          const fields = change(before);
          stored = mergePolicyAnswer({ ...before, ...fields }, await send(fields));
          onSaved(stored);
        } finally {
          waiting = waiting.filter((other) => other !== change);
          show();
        }
      });
      lastSave = save.catch(() => {
        // Whoever made the change tells of it. The next one has its turn.
      });
      return save;
    },
  };
}
