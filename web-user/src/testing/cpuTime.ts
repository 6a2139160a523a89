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
