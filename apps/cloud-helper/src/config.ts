import { mkdir, realpath } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { requireText } from './failure.ts';
import type { Params } from './protocol.ts';

/** What the host tells first. Paths are real ones. */
export interface HelperConfig {
  dataDir: string;
  /** Holds a folder for each chat outside any project. */
  chatsDir: string;
  home: string;
  clientDeviceId: string;
  deviceName: string;
  clientVersion: string;
  platform: string;
  baseUrl: string;
}

export async function readConfig(params: Params): Promise<HelperConfig> {
  const folder = requireText(params, 'data_dir');
  const chats = path.join(folder, 'harness/chats');
  await mkdir(chats, { recursive: true });
  return {
    dataDir: await realpath(folder),
    chatsDir: await realpath(chats),
    home: await realpath(homedir()),
    clientDeviceId: requireText(params, 'client_device_id'),
    deviceName: requireText(params, 'device_name'),
    clientVersion: requireText(params, 'client_version'),
    platform: requireText(params, 'platform'),
    baseUrl: requireText(params, 'kelvane_base'),
  };
}
