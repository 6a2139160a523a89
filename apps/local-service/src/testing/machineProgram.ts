import { once } from 'node:events';
import type {
  MachineFrame,
  MachineHello,
  MachineServiceFrame,
} from '@qd/contracts/machineSocket.ts';
import { expect, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { TestClient } from './client.ts';

/** A socket as a machine's program opens it. */
export async function openMachineSocket(url: string, headers: Record<string, string>) {
  const socket = new WebSocket(`${url.replace('http', 'ws')}/v1/machines/ws`, { headers });
  const frames: MachineServiceFrame[] = [];
  const closed = new Promise<string>((resolve) =>
    socket.on('close', (_code, reason) => resolve(reason.toString())),
  );
  socket.on('message', (data: Buffer) => frames.push(JSON.parse(data.toString())));
  await once(socket, 'open');
  return {
    socket,
    frames,
    closed,
    send: (frame: MachineFrame) => socket.send(JSON.stringify(frame)),
  };
}

export function registerMachine(owner: TestClient, client_device_id: string) {
  const device = { client_device_id, name: 'Laptop', platform: 'linux' };
  return owner.call('sync.RegisterDevice', device);
}

export function helloOf(device_id: string, fields: Partial<MachineHello> = {}): MachineFrame {
  const policy = { exec_enabled: true, exec_scope: 'project' } as const;
  const hello = { device_id, client_version: 'desktop/1', capabilities: ['exec'], policy };
  return { type: 'hello', data: { ...hello, project_ids: [], ...fields } };
}

/** The program of a newly registered machine, once the service has welcomed it. */
export async function connectMachine(
  { url }: { url: string },
  owner: TestClient,
  { clientDeviceId, hello }: { clientDeviceId: string; hello?: Partial<MachineHello> },
) {
  const { device_id } = await registerMachine(owner, clientDeviceId);
  const program = await openMachineSocket(url, { authorization: `Bearer ${owner.token}` });
  program.send(helloOf(device_id, hello));
  const frame = <Type extends MachineServiceFrame['type']>(type: Type) =>
    vi.waitFor(() => {
      const found = program.frames.find((one) => one.type === type);
      expect(found).toBeDefined();
      return found as Extract<MachineServiceFrame, { type: Type }>;
    });
  const { machine_id } = (await frame('welcome')).data;
  return { ...program, frame, machine_id, device_id };
}
