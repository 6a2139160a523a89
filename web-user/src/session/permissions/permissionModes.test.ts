import { expect, it } from 'vitest';
import { sessionPermissionMode } from './permissionModes.ts';

const moved = { permission_mode: 'full', local_permission_mode: 'ask' } as const;

it.each([
  { session: { ...moved, control_side: 'local' }, mode: 'ask' },
  { session: { ...moved, control_side: 'cloud' }, mode: 'full' },
  { session: { permission_mode: 'auto', control_side: 'local' }, mode: 'auto' },
  { session: { control_side: 'local' }, mode: 'ask' },
  { session: {}, mode: 'full' },
] as const)('lets $session work with "$mode"', ({ session, mode }) => {
  expect(sessionPermissionMode(session)).toBe(mode);
});
