import type { ScopeConfig } from '@qd/contracts/config.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';

type Call = ApiClient['call'];

// The settings that follow the user to every device.

/** Such as `default_message_delivery`. What was never chosen is undefined. */
export async function readSetting<Name extends string>(
  call: Call,
  userId: string,
  name: Name,
): Promise<ScopeConfig[Name]> {
  // What was chosen just now, and then left, may still be on its way.
  await latestWrites.get(call);
  return (await readConfig(call, userId))[name];
}

/** Ends when the latest write has, however it went. */
const latestWrites = new WeakMap<Call, Promise<void>>();

/** One after the other, or two settings that the user changes at once would refuse each other. */
export function writeSettings(call: Call, userId: string, changes: ScopeConfig): Promise<void> {
  const before = latestWrites.get(call) ?? Promise.resolve();
  const written = before.then(() => writeNow(call, userId, changes));
  latestWrites.set(
    call,
    written.catch(() => undefined),
  );
  return written;
}

async function writeNow(call: Call, userId: string, changes: ScopeConfig): Promise<void> {
  try {
    await changeConfig(call, userId, changes);
  } catch (error) {
    if (!isApiErrorCode(error, 'CONFLICT')) throw error;
    // Another device has written in between. What it wrote is read now, and stays.
    await changeConfig(call, userId, changes);
  }
}

function readConfig(call: Call, userId: string): Promise<ScopeConfig> {
  return call('config.GetConfig', { scope: 'user', scope_id: userId });
}

/** A write replaces the whole record, so what other screens have written goes back as it was read. */
async function changeConfig(call: Call, userId: string, changes: ScopeConfig): Promise<void> {
  const {
    version,
    updated_at: _ownedByService,
    auto_source_fallback,
    ...config
  } = await readConfig(call, userId);
  await call('config.PutConfig', {
    ...config,
    // Where the service has no such setting, sending one would make it.
    ...(typeof auto_source_fallback === 'boolean' && { auto_source_fallback }),
    ...changes,
    scope: 'user',
    scope_id: userId,
    expected_version: version,
  });
}
