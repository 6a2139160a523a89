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

/**
 * How many times as long eight times as much takes: 8 where the time grows with the size, 64 where it
 * grows with its square. A busy machine is slower at both.
 */
export function growth(work: (size: number) => void, size: number): number {
  const less = size / TIMES;
  // What runs for the first time is slower.
  work(less);
  const lessMs = cpuTimeMs(() => work(less));
  return cpuTimeMs(() => work(size)) / Math.max(lessMs, 1);
}
