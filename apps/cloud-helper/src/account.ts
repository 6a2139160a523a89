import path from 'node:path';
import type { AddedFolder, MachineServiceFrame } from '@qd/contracts/machineSocket.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { openAccountFile } from './accountFile.ts';
import type { HelperConfig } from './config.ts';
import { createDevices } from './devices.ts';
import { createExecution } from './exec/execution.ts';
import { createFolders, requireFolder } from './exec/folders.ts';
import { failureOf, HelperFailure, requireText } from './failure.ts';
import { createInventory } from './inventory/inventory.ts';
import { changePolicy } from './policy.ts';
import type { Emit, Methods } from './protocol.ts';
import { createServiceAnswers } from './serviceAnswers.ts';
import { openServiceSocket, type ServiceSocket } from './serviceSocket.ts';
import { findProjects } from './sessions/projectScan.ts';
import { createSessionImports } from './sessions/sessionImports.ts';
import { createApi, createSignIn } from './signIn.ts';

/** All that this computer does for one signed-in user. It ends as a whole, so nothing is left over. */
export interface Account {
  userId: string;
  methods: Methods;
  renew: (token: KelvaneToken) => void;
  close: (reason: string) => void;
}

export interface AccountOptions {
  config: HelperConfig;
  token: KelvaneToken;
  emit: Emit;
}

export async function openAccount({ config, token, emit }: AccountOptions): Promise<Account> {
  const userId = token.user_id;
  const file = await openAccountFile(config.dataDir, { service: config.baseUrl, userId });
  const { clientDeviceId } = config;
  if (file.record.client_device_id !== clientDeviceId) {
    // To the service, this is another device now. It takes a new name after the user has removed it:
    // whatever they had allowed on the old one has ended with that.
    await file.change(({ policy }) => ({
      client_device_id: clientDeviceId,
      device_id: undefined,
      machine_id: undefined,
      policy: { ...policy, exec_enabled: false },
      links: {},
    }));
  }
  const signIn = createSignIn(token, emit);
  const api = createApi(config.baseUrl, signIn);
  const devices = createDevices({ config, file, api, emit, onRegistered: connect });
  const folders = createFolders({ file });
  const addedFolders = createServiceAnswers<AddedFolder>();
  /** Of the folders that are to be added. One whose answer got lost is asked for under the same id. */
  const folderRequests = new Map<string, string>();
  let socket: ServiceSocket | undefined;
  let isClosed = false;

  const execution = createExecution({
    config,
    file,
    folders,
    api,
    emit,
    socket: {
      send: (frame) => socket?.send(frame) ?? false,
      wake: () => socket?.wake(),
    },
  });

  const inventory = createInventory({
    home: config.home,
    file,
    send: (frame) => socket?.send(frame) ?? false,
  });

  /** This computer is online from its registration on, whether or not agents may work here. */
  function connect(): void {
    // A registration may end after the user has signed out.
    if (isClosed || file.record.device_id === undefined) return;
    socket ??= openServiceSocket({
      baseUrl: config.baseUrl,
      signIn,
      hello: () => ({
        device_id: file.record.device_id ?? '',
        client_version: config.clientVersion,
        capabilities: ['exec', 'project_scan'],
        policy: file.record.policy,
        project_ids: Object.keys(file.record.folders),
      }),
      onFrame: receive,
      onLost(reason) {
        addedFolders.fail();
        inventory.lost();
        execution.lost(reason);
      },
      renew: devices.register,
    });
  }

  function receive(frame: MachineServiceFrame): void {
    if (frame.type === 'welcome') {
      const { machine_id } = frame.data;
      if (machine_id !== file.record.machine_id) {
        file
          .change(() => ({ machine_id }))
          .then(inventory.reportAll)
          .catch((error: unknown) => console.error(error));
      }
      // Agents can work here from now on: a list of machines that was read sooner doesn't know it.
      emit('devices.changed', { device_id: file.record.device_id });
      return execution.connected();
    }
    if (frame.type === 'folder_added') return addedFolders.settle(frame.data);
    if (frame.type === 'folders') {
      folders
        .keepAdded(frame.data.source_ids)
        .then((hasChanged) => hasChanged && execution.refresh())
        .catch((error: unknown) => console.error(error));
      return;
    }
    if (inventory.receive(frame)) return;
    if (frame.type === 'scan_projects') return void scanProjects(frame.data.scan_id);
    execution.onFrame(frame);
  }

  async function scanProjects(scan_id: string): Promise<void> {
    const { home, dataDir } = config;
    const answer = await findProjects({ home, dataDir, folders: file.record.folders }).then(
      (projects) => ({ projects }),
      (error: unknown) => {
        const { code, message } = failureOf(error);
        return { error: { code: code.toLowerCase(), message } };
      },
    );
    socket?.send({ type: 'projects_found', data: { scan_id, ...answer } });
  }

  /** What this computer lets agents do is another now: chats may wait for that. */
  function tellChange(): void {
    execution.refresh();
    emit('devices.changed', { device_id: file.record.device_id });
  }

  async function setFolder(projectId: string, folder: string) {
    const real = await folders.set(projectId, folder);
    const project_ids = Object.keys(file.record.folders);
    socket?.send({ type: 'projects', data: { project_ids } });
    tellChange();
    return folderRecord(projectId, real);
  }

  const methods: Methods = {
    ...devices.methods,
    ...execution.methods,
    ...createSessionImports(config),
    ...inventory.methods,

    'local_exec.policy': () => file.record.policy,

    async 'local_exec.policy_set'(params) {
      await file.change(({ policy }) => ({ policy: changePolicy(policy, params) }));
      const { policy } = file.record;
      socket?.send({ type: 'policy', data: policy });
      tellChange();
      return policy;
    },

    async 'local_exec.set_workdir'(params) {
      await setFolder(requireText(params, 'project_id'), requireText(params, 'path'));
      return {};
    },

    async 'local_exec.add_dir'(params) {
      const project_id = requireText(params, 'project_id');
      const folder = await requireFolder(requireText(params, 'path'));
      if (folders.has(project_id, folder)) {
        throw new HelperFailure('CONFLICT', '这个文件夹已经添加过了');
      }
      const name = path.basename(folder);
      const key = JSON.stringify([project_id, folder]);
      const id = folderRequests.get(key) ?? crypto.randomUUID();
      folderRequests.set(key, id);
      const added = await addedFolders.ask(
        (request_id) =>
          socket?.send({ type: 'add_folder', data: { request_id, project_id, name } }),
        id,
      );
      await folders.add(project_id, folder, added.source_id);
      folderRequests.delete(key);
      execution.refresh();
      return { source_id: added.source_id, name: added.name ?? name };
    },

    async 'sync.authorize_folder'(params) {
      // The others promise that the folder is kept in step with the cloud, which nothing here does.
      if (params?.origin !== 'local_run') {
        throw new HelperFailure('UNSUPPORTED', '这台电脑不支持文件夹同步');
      }
      const folder = await setFolder(
        requireText(params, 'project_id'),
        requireText(params, 'path'),
      );
      return { folder };
    },

    'sync.status': () => ({
      device_id: file.record.device_id ?? null,
      folders: Object.entries(file.record.folders).map(([projectId, own]) =>
        folderRecord(projectId, own),
      ),
    }),
  };

  connect();
  return {
    userId,
    methods,
    renew: signIn.renew,
    close(reason) {
      isClosed = true;
      execution.close(reason);
      signIn.end();
      socket?.close();
      addedFolders.fail();
      inventory.lost();
    },
  };
}

function folderRecord(projectId: string, folder: string) {
  return { syncFolderId: `local_${projectId}`, projectId, localLabel: path.basename(folder) };
}
