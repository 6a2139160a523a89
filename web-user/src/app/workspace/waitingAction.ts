/** Something that the user wants done, as soon as that is possible. */
export interface WaitingAction {
  run: () => void;
  /** The user has lost interest, or wants something else by now. */
  onGivenUp?: () => void;
}

/** The place of the one action that waits. Each gets to run or hears that it was given up. */
export interface WaitingPlace {
  put: (action: WaitingAction | undefined) => void;
  /** Whoever takes the action runs it. */
  take: () => WaitingAction | undefined;
}

export function createWaitingPlace(): WaitingPlace {
  let waiting: WaitingAction | undefined;
  return {
    put(action) {
      const before = waiting;
      waiting = action;
      before?.onGivenUp?.();
    },
    take() {
      const action = waiting;
      waiting = undefined;
      return action;
    },
  };
}
