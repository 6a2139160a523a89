const { setTimeout: wait } = globalThis;

/** The program waits a fifth as long with it: for connections, and for commands to end. */
export const quickTimeout = ((run: () => void, delayMs = 0, ...rest: []) =>
  wait(run, delayMs / 5, ...rest)) as typeof setTimeout;
