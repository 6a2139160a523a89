/*
 * Plays both sides of a project scan: a client that asks for it and a machine's program that
 * answers over its socket. The tests share one service, whose clock is the variable `nowMs`, so
 * they can pass time limits without waiting. Since the clock only moves forward, a scan made
 * earlier may have expired by the time a later step reads it.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';
import { connectMachine } from '../testing/machineProgram.ts';

let service: LocalService;
let client: TestClient;
let nowMs = Date.now();

beforeAll(async () => {
  service = await startLocalService({ log: vi.fn(), now: () => nowMs });
  client = await createTestClient(service);
});
afterAll(() => service.close());

/**
 * The capabilities in the greeting decide what the machine can be asked: without `project_scan` a
 * scan is refused.
 */
const connect = (clientDeviceId: string, ...capabilities: string[]) =>
  connectMachine(service, client, { clientDeviceId, hello: { capabilities } });

const scan = (machine_id: string) => client.call('machine.RequestProjectScan', { machine_id });
const read = (scan_id: string) => client.call('machine.GetProjectScan', { scan_id });

it('finds the projects of a computer, and adds each of them once', async () => {
  const { machine_id, device_id, ...program } = await connect('laptop', 'project_scan');
  const { scan_id, status } = await scan(machine_id);
  expect(status).toBe('pending');
  expect((await program.frame('scan_projects')).data).toEqual({ scan_id });

  const shop = { name: 'shop', path: '/home/lin/shop', harnesses: ['codex'] };
  const notes = { name: 'notes', path: '/home/lin/notes' };
  program.send({ type: 'projects_found', data: { scan_id, projects: [shop, notes] } });
  // The program's answer travels over the socket, so the result is polled until it has arrived.
  await vi.waitFor(async () => {
    expect(await read(scan_id)).toEqual({ scan_id, status: 'completed', projects: [shop, notes] });
  });

  const paths = [shop.path];
  await client.call('machine.RequestProjectImport', { scan_id, paths });
  // The same import is sent twice on purpose; the list below must still hold a single project.
  await client.call('machine.RequestProjectImport', { scan_id, paths });
  const { projects } = await client.call('project.ListProjects');
  expect(projects).toMatchObject([
    { name: 'shop', run_location: 'local', local_origin: 'folder', local_device_id: device_id },
  ]);
  const [{ project_id }] = projects;
  // Reading the scan again shows which find was imported, while the other one stays as it was
  // reported.
  expect((await read(scan_id)).projects).toEqual([
    { ...shop, imported_project_id: project_id },
    notes,
  ]);
  // Only paths that the scan has found can be imported, so a client can't name a folder of its own
  // choosing.
  await expect(
    client.call('machine.RequestProjectImport', { scan_id, paths: ['/etc'] }),
  ).rejects.toMatchObject({ body: { code: 'INVALID_ARGUMENT' } });
});

it('says why a computer can’t be asked, or doesn’t answer', async () => {
  const old = await connect('old', 'exec');
  const refused = (reason: string) => ({ body: { code: 'CONFLICT', details: { reason } } });
  await expect(scan(old.machine_id)).rejects.toMatchObject(refused('unsupported'));

  const { socket, machine_id, ...program } = await connect('busy', 'project_scan');
  const { scan_id: failing } = await scan(machine_id);
  const error = { code: 'failed', message: 'The disk is gone' };
  program.send({ type: 'projects_found', data: { scan_id: failing, error } });
  // This second scan is never answered, unlike the first, which the program answered with an
  // error.
  const { scan_id } = await scan(machine_id);
  // A good minute later the unanswered scan counts as failed, while the answered one keeps the
  // program's own message.
  nowMs += 61_000;
  expect(await read(scan_id)).toMatchObject({ status: 'failed', error_reason: 'no_response' });
  expect(await read(failing)).toMatchObject({
    ...{ error_reason: 'scan_failed', error_message: 'The disk is gone' },
  });

  socket.close();
  await vi.waitFor(async () => {
    // The scan that had failed with `no_response` gives the lost connection as its reason once the
    // socket is closed.
    expect(await read(scan_id)).toMatchObject({ error_reason: 'machine_offline' });
  });
  await expect(scan(machine_id)).rejects.toMatchObject(refused('machine_offline'));
  // Half an hour later only the id and the status are left: `toEqual` would fail if the old error
  // were still told.
  nowMs += 30 * 60_000;
  expect(await read(failing)).toEqual({ scan_id: failing, status: 'expired' });
});
