import type { MachineFrame } from '@qd/contracts/machineSocket.ts';
import { onTestFinished, vi } from 'vitest';
import { startMachineService } from './machineService.ts';

/** The service for one test. */
export async function startFakeService(options?: { heartbeatMs: number }) {
  const { close, ...service } = await startMachineService(options);
  onTestFinished(close);
  return {
    ...service,
    /** The latest of its kind; waits for the first. */
    frame<Type extends MachineFrame['type']>(type: Type) {
      const find = () => service.frames.findLast((frame) => frame.type === type);
      return vi.waitUntil(find) as Promise<Extract<MachineFrame, { type: Type }>>;
    },
  };
}

export type FakeService = Awaited<ReturnType<typeof startFakeService>>;
