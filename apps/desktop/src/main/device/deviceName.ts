import os from 'node:os';

/** How people recognise this computer among their devices. */
export function deviceName(hostName = os.hostname(), platform = process.platform): string {
  const characters = Array.from(hostName.replace(/\.local$/, ''));
  const name = characters.slice(0, 64).join('');
  return name || (platform === 'darwin' ? 'Mac' : 'PC');
}
