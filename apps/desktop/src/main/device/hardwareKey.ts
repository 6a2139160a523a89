import { createHash } from 'node:crypto';
import { runTool, type RunTool } from '../system/runTool.ts';

export interface HardwareKeyOptions {
  signedInUserId: () => Promise<string | undefined>;
  platform?: NodeJS.Platform;
  run?: RunTool;
}

/**
 * Lets the service see that one account's devices are the same Mac. The machine's own id never
 * leaves the host, and each account gets another key. Other systems have none.
 */
export function createHardwareKey(options: HardwareKeyOptions) {
  const { signedInUserId, platform = process.platform, run = runTool } = options;
  let reading: Promise<string | undefined> | null = null;

  /** Read once per run, unless that fails. */
  function platformUuid(): Promise<string | undefined> {
    reading ??= readPlatformUuid(run).then((uuid) => {
      if (uuid === undefined) reading = null;
      return uuid;
    });
    return reading;
  }

  return {
    /** The key of the account that is signed in here, and only when it is the claimed one. */
    async getForSignedIn(claimedUserId: string): Promise<string | undefined> {
      const userId = await signedInUserId().catch(() => undefined);
      if (userId === undefined || userId !== claimedUserId) return undefined;
      if (platform !== 'darwin' || !/^[A-Za-z0-9_-]{1,128}$/.test(userId)) return undefined;

      const uuid = await platformUuid();
      return uuid && createHash('sha256').update(`${uuid}:${userId}`).digest('hex');
    },
  };
}

async function readPlatformUuid(run: RunTool): Promise<string | undefined> {
  try {
    const limits = { timeoutMs: 2000, maxOutputBytes: 1024 * 1024 };
    const output = await run('/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'], limits);
    return /"IOPlatformUUID" *= *"([\dA-F]{8}(?:-[\dA-F]{4}){3}-[\dA-F]{12})"/i.exec(output)?.[1];
  } catch {
    return undefined;
  }
}
