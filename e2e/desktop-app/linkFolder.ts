import type { TestClient } from '@qd/local-service/testing/client.ts';
import { vi } from 'vitest';
import type { startApp } from './openApp.ts';

/** Makes a project of a folder on this computer, as the user does. Gives it with its machine. */
export async function linkFolder(
  { willPick, invoke, request }: Awaited<ReturnType<typeof startApp>>,
  client: TestClient,
  folder: string,
) {
  await willPick(folder);
  const { token, pathHash } = await invoke('projects:pickLocalFolder');
  const local_device_id: string = await vi.waitUntil(
    async () => (await request('devices.local').catch(() => null))?.deviceId,
  );
  const place = { run_location: 'local', local_path_hash: pathHash, local_device_id };
  const { project_id } = await client.call('project.CreateProject', { name: 'Cart', ...place });
  await invoke('projects:bindLocalFolder', { token, projectId: project_id });
  const { machines } = await client.call('machine.ListMachines', {});
  const machine = machines.find(({ device_id }: any) => device_id === local_device_id);
  return { project_id, machine_id: machine.machine_id as string, name: machine.name as string };
}
