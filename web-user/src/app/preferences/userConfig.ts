import type { PermissionMode, ScopeConfig } from '@qd/contracts/config.ts';
import type { MessageDelivery } from '@qd/contracts/messages.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';

type Call = ApiClient['call'];

// The settings that follow the user to every device.

export async function readDefaultPermission(
  call: Call,
  userId: string,
): Promise<PermissionMode | undefined> {
  return (await readConfig(call, userId)).default_permission_mode;
}

/** What becomes of a message that the user sends while a turn runs. */
export async function readDefaultDelivery(call: Call, userId: string): Promise<MessageDelivery> {
  return (await readConfig(call, userId)).default_message_delivery ?? 'queue';
}

export function writeDefaultPermission(
  call: Call,
  userId: string,
  mode: PermissionMode,
): Promise<void> {
  return writeConfig(call, userId, { default_permission_mode: mode });
}

export function writeDefaultDelivery(
  call: Call,
  userId: string,
  delivery: MessageDelivery,
): Promise<void> {
  return writeConfig(call, userId, { default_message_delivery: delivery });
}

/** Ends when the latest write has, however it went. */
const latestWrites = new WeakMap<Call, Promise<void>>();

/** One after the other, or two settings that the user changes at once would refuse each other. */
function writeConfig(call: Call, userId: string, changes: Partial<ScopeConfig>): Promise<void> {
  const before = latestWrites.get(call) ?? Promise.resolve();
  const written = before.then(() => writeNow(call, userId, changes));
  latestWrites.set(
    call,
    written.catch(() => undefined),
  );
  return written;
}

async function writeNow(call: Call, userId: string, changes: Partial<ScopeConfig>): Promise<void> {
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
async function changeConfig(
  call: Call,
  userId: string,
  changes: Partial<ScopeConfig>,
): Promise<void> {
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
