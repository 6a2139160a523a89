export interface Heartbeat {
  /** Something has arrived: asks for the next sign of life after a period. */
  restart: (periodMs: number) => void;
  /** Takes silence for the end, unless something arrives within this time. */
  expectAnswer: (withinMs: number) => void;
  stop: () => void;
}

/** Notices that a connection has died although nobody has closed it. */
export function createHeartbeat(options: { ping: () => void; onSilence: () => void }): Heartbeat {
  let nextPing: NodeJS.Timeout | undefined;
  let silence: NodeJS.Timeout | undefined;

  function expectAnswer(withinMs: number): void {
    clearTimeout(silence);
    silence = setTimeout(options.onSilence, withinMs);
  }

  function stop(): void {
    clearTimeout(nextPing);
    clearTimeout(silence);
  }

  return {
    restart(periodMs) {
      stop();
      nextPing = setTimeout(() => {
        options.ping();
        expectAnswer(periodMs);
      }, periodMs);
    },
    expectAnswer,
    stop,
  };
}
