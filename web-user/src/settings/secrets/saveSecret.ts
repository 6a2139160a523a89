import type { SecretMeta } from '@qd/contracts/secret.ts';
import { isSecret, type SecretScope } from '#app/secrets/index.ts';
import type { SettingsEnv } from '#app/settingsEnv.ts';

export interface SecretToSave {
  scope: SecretScope;
  name: string;
  value: string;
  sensitive: boolean;
  /** What is stored under this name now. */
  existing?: SecretMeta;
  /** The stored value is gone, and the new one isn't there yet. */
  onDeleted?: () => void;
}

export async function saveSecret(
  call: SettingsEnv['call'],
  { scope, name, value, sensitive, existing, onDeleted }: SecretToSave,
): Promise<void> {
  const put = () => call('secrets.PutSecret', { ...scope, name, value, sensitive });
  if (!existing) {
    await put();
    return;
  }
  const { secret_id } = existing;
  if (isSecret(existing) === sensitive) {
    await call('secrets.RotateSecret', { secret_id, value });
    return;
  }

  // Overwriting leaves no moment without a value, in which a task could start.
  const saved = await put();
  if (isSecret(saved) === sensitive) return;
  // This service changes the value alone. Only a new record has the wanted kind.
  await call('secrets.DeleteSecret', { secret_id: saved.secret_id });
  onDeleted?.();
  await put();
}
