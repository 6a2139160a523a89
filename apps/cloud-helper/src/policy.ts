import type { MachinePolicy } from '@qd/contracts/machine.ts';
import { isPlainSecret } from '@qd/core/redact.ts';
import { HelperFailure } from './failure.ts';
import type { Params } from './protocol.ts';

type Field = Exclude<keyof MachinePolicy, 'machine_id' | 'updated_at'>;

const FIELDS: Record<Field, true> = {
  exec_enabled: true,
  exec_scope: true,
  exec_roots: true,
  sensitive_paths_mode: true,
  permission_cap: true,
  secret_allowlist_mode: true,
  secret_allowlist: true,
  env_overrides: true,
};

/** The policy with the fields that a change names. The host has tested their values. */
export function changePolicy(policy: MachinePolicy, change: Params = {}): MachinePolicy {
  const known = Object.entries(change).filter(([name]) => Object.hasOwn(FIELDS, name));
  const next: MachinePolicy = { ...policy, ...Object.fromEntries(known) };
  for (const [name, value] of Object.entries(next.env_overrides ?? {})) {
    if (value !== policy.env_overrides?.[name] && isPlainSecret({ name, value })) {
      // The service shows the policy on the user's other devices.
      const details = { reason: 'plaintext_secret' };
      throw new HelperFailure('INVALID_ARGUMENT', `变量 ${name} 的值疑似密钥明文`, details);
    }
  }
  return { ...next, updated_at: new Date().toISOString() };
}
