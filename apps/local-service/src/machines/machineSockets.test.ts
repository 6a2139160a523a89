import type { AddedFolder, MachineResult } from '@qd/contracts/machineSocket.ts';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';
import {
  connectMachine,
  helloOf,
  openMachineSocket,
  registerMachine,
} from '../testing/machineProgram.ts';

let service: LocalService;
let client: TestClient;

beforeAll(async () => {
  service = await startLocalService({ log: vi.fn(), pace: 0 });
  client = await createTestClient(service);
});
afterAll(() => service.close());

const connect = (owner: TestClient, clientDeviceId: string) =>
  connectMachine(service, owner, { clientDeviceId });

const openSocket = (headers: Record<string, string>) => openMachineSocket(service.url, headers);

async function machineOf(device_id: string) {
  const { machines } = await client.call('machine.ListMachines');
  return machines.find((machine: any) => machine.device_id === device_id);
}

it('lists a registered computer, online only while its program is connected', async () => {
  const { device_id } = await registerMachine(client, 'desk');
  expect(await machineOf(device_id)).toMatchObject({ status: 'offline', exec_enabled: false });

  const { socket, machine_id } = await connect(client, 'desk');
  expect(await machineOf(device_id)).toMatchObject({
    ...{ machine_id, kind: 'desktop', name: 'Laptop', status: 'online' },
    ...{ exec_enabled: true, capabilities: ['exec'] },
  });
  expect(await client.call('machine.GetMachinePolicy', { machine_id })).toMatchObject({
    exec_enabled: true,
    exec_scope: 'project',
  });

  socket.close();
  await vi.waitFor(async () => {
    expect(await machineOf(device_id)).toMatchObject({ status: 'offline' });
  });
});

describe('a connection is refused', () => {
  it.each([
    { why: 'without a token', headers: () => ({}) },
    { why: 'by a cookie alone', headers: () => ({ cookie: `__Host-qd_at=${client.token}` }) },
    { why: 'with a false token', headers: () => ({ authorization: 'Bearer x.y.z' }) },
  ])('$why', async ({ headers }) => {
    await expect(openSocket(headers())).rejects.toThrow('401');
  });

  it("for another user's computer", async () => {
    const { device_id } = await registerMachine(client, 'desk');
    const stranger = await createTestClient(service, { email: 'stranger@example.com' });
    const program = await openSocket({ authorization: `Bearer ${stranger.token}` });
    program.send(helloOf(device_id));
    expect(await program.closed).toBe('NOT_FOUND');
  });

  it('once the computer was removed, which ends its links and its sign-in', async () => {
    const owner = await createTestClient(service, { device_id: 'old' });
    const program = await connect(owner, 'old');
    const { machine_id } = program;
    const app = await owner.connect();
    await app.frame(({ type }) => type === 'connected');
    const { session_id } = await client.call('session.CreateSession', {
      exec_machine_id: machine_id,
    });
    program.send({ type: 'link_open', data: { session_id, roots: ['/'] } });
    await program.frame('link_opened');

    await client.call('machine.RevokeMachine', { machine_id });
    expect(await program.closed).toBe('revoked');
    expect(await app.closed).toMatchObject({ code: 1008 });
    expect((await program.frame('link_closed')).data).toEqual({ session_id, reason: 'revoked' });
    await expect(openSocket({ authorization: `Bearer ${owner.token}` })).rejects.toThrow('401');
  });
});

describe('a link', () => {
  it('is only for sessions that run on this machine', async () => {
    const program = await connect(client, 'links');
    const stranger = await createTestClient(service, { email: 'stranger@example.com' });
    const { session_id: foreign } = await stranger.call('session.CreateSession');
    const { session_id: elsewhere } = await client.call('session.CreateSession');
    for (const session_id of [foreign, elsewhere]) {
      program.send({ type: 'link_open', data: { session_id, roots: ['/'] } });
    }
    const closed = () => program.frames.filter(({ type }) => type === 'link_closed');
    await vi.waitFor(() => expect(closed()).toHaveLength(2));
    expect(closed()).toEqual([
      { type: 'link_closed', data: { session_id: foreign, reason: 'session_gone' } },
      { type: 'link_closed', data: { session_id: elsewhere, reason: 'exec_site_changed' } },
    ]);
  });

  it('carries a call to its machine, and a result from that machine alone', async () => {
    const [program, other] = [await connect(client, 'one'), await connect(client, 'other')];
    const { session_id } = await client.call('session.CreateSession', {
      exec_machine_id: program.machine_id,
    });
    program.send({ type: 'link_open', data: { session_id, roots: ['/'] } });
    await program.frame('link_opened');
    const text = '#run-outside';
    await client.call('session.SendMessage', { session_id, clientMsgId: 'm1', text });
    const { call_id, op, input } = (await program.frame('call')).data;
    expect({ op, input }).toEqual({ op: 'read', input: { path: '/etc/hosts' } });

    const result = (name: string): MachineResult => ({
      ...{ call_id, duration_ms: 1, status: 'succeeded' },
      output: { data: Buffer.from(name).toString('base64'), size: name.length },
    });
    other.send({ type: 'result', data: result('false') });
    other.send({ type: 'ping' });
    await other.frame('pong');
    program.send({ type: 'result', data: result('Host shop') });

    const { events } = service.state.sessions.get(session_id)!;
    await vi.waitFor(() => {
      expect(events.filter(({ type }) => type === 'tool').at(-1)?.payload).toMatchObject({
        ...{ tool: 'mcp__qd_local__read', phase: 'finished', output: 'Host shop' },
      });
    });
    const query = { machine_id: program.machine_id, session_id };
    expect(await client.call('machine.ListExecRecords', query)).toMatchObject({
      items: [{ op: 'read', summary: '/etc/hosts', result: 'succeeded' }],
      status: { background_processes: 0 },
    });
  });

  it('tells which projects have a folder on its machine', async () => {
    const { project_id } = await client.call('project.CreateProject', { name: 'Shop' });
    const { machine_id, ...program } = await connect(client, 'replicas');
    const tell = async (...project_ids: string[]) => {
      program.frames.length = 0;
      program.send({ type: 'projects', data: { project_ids } });
      program.send({ type: 'ping' });
      await program.frame('pong');
      return (await client.call('project.ListReplicas', { project_id })).replicas;
    };
    expect(await tell(project_id, 'p_unknown')).toEqual([{ machine_id, state: 'ready' }]);
    expect(await tell()).toEqual([]);
  });

  it('gives a project another folder of the machine, until the user takes it out', async () => {
    const { project_id } = await client.call('project.CreateProject', { name: 'Shop' });
    const program = await connect(client, 'folders');
    const asked = { request_id: 'r1', project_id, name: 'assets' };
    program.send({ type: 'add_folder', data: asked });
    const { data } = await program.frame('folder_added');
    expect(data).toEqual({ request_id: 'r1', source_id: expect.any(String), name: 'assets' });
    const { sources } = await client.call('project.GetProject', { project_id });
    expect(sources).toContainEqual(
      expect.objectContaining({ kind: 'local_folder', local_display_name: 'assets' }),
    );

    const { source_id } = data as AddedFolder;
    const again = await connect(client, 'folders');
    expect((await again.frame('folders')).data.source_ids).toContain(source_id);
    // As a program does that has missed the answer.
    again.send({ type: 'add_folder', data: asked });
    expect((await again.frame('folder_added')).data).toEqual(data);
    expect((await client.call('project.GetProject', { project_id })).sources).toEqual(sources);
    again.frames.length = 0;
    // Its folder is there still, as the program says whenever that changes.
    again.send({ type: 'projects', data: { project_ids: [project_id] } });
    again.send({ type: 'ping' });
    await again.frame('pong');
    await client.call('project.DetachSource', { project_id, source_id });
    expect((await again.frame('folders')).data.source_ids).not.toContain(source_id);
  });
});
