/*
 * Checks the shortening of host names and the fallbacks for empty ones.
 */
import { expect, it } from 'vitest';
import { deviceName } from './deviceName.ts';

// Each emoji takes two UTF-16 units; the cut counts code points, so 64 stay whole.
it.each([
  { hostName: 'anna.local', platform: 'darwin', name: 'anna' },
  { hostName: 'anna.local.lan', platform: 'linux', name: 'anna.local.lan' },
  { hostName: '😀'.repeat(70), platform: 'linux', name: '😀'.repeat(64) },
  { hostName: '.local', platform: 'darwin', name: 'Mac' },
  { hostName: '', platform: 'win32', name: 'PC' },
] as const)('calls "$hostName" on $platform $name', ({ hostName, platform, name }) => {
  expect(deviceName(hostName, platform)).toBe(name);
});
