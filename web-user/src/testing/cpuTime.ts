// The interface itself knows nothing of Node.
declare const process: {
  threadCpuUsage: (since?: CpuUsage) => CpuUsage;
};
interface CpuUsage {
  user: number;
  system: number;
}

/**
 * How long this thread works on something, in milliseconds. What other programs take of the machine
 * meanwhile doesn't count. Only for tests that run in Node.
 */
export function cpuTimeMs(work: () => void): number {
  const start = process.threadCpuUsage();
  work();
  const { user, system } = process.threadCpuUsage(start);
  return (user + system) / 1000;
}

const TIMES = 8;

/** Clearing up, and neighbours on the same core, may slow down one attempt, but hardly all of them. */
function leastCpuTimeMs(work: () => void): number {
  return Math.min(...Array.from({ length: 3 }, () => cpuTimeMs(work)));
}

/**
 * How many times as long eight times as much takes: 8 where the time grows with the size, 64 where it
 * grows with its square. A busy machine is slower at both.
 */
export function growth(work: (size: number) => void, size: number): number {
  const lessMs = leastCpuTimeMs(() => work(size / TIMES));
  return leastCpuTimeMs(() => work(size)) / Math.max(lessMs, 1);
}
