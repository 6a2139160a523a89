import { createHash } from 'node:crypto';
import { readdirSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';

/** The installed page in which isolated mode shows everything. Its name lasts as long as its storage. */
export interface IsolatedApp {
  /** Address and, for the browser, identity. */
  readonly manifestId: string;
  readonly origin: string;
  /** Class of its windows, by which a Linux desktop finds their icon. */
  readonly windowClass: string;
}

/** Where the browser fetches the app's files at installation; the runtime's own server answers. */
export const INSTALL_HOST = 'shell.localhost';
export const INSTALL_URL = `http://${INSTALL_HOST}/`;

/** Marks the kind of key that an app without a signed bundle has. */
const DEVELOPER_KEY = [0, 0, 2];
const BASE32 = 'abcdefghijklmnopqrstuvwxyz234567';

/** `appId` names the program, as in "example.tolvenar.cloud". */
export function isolatedApp(appId: string): IsolatedApp {
  const key = Buffer.concat([sha256(appId), Buffer.from(DEVELOPER_KEY)]);
  const origin = `isolated-app://${base32(key)}`;
  const manifestId = `${origin}/`;
  const hash = sha256(sha256(manifestId)).toString('hex').slice(0, 32);
  const browserId = hash.replaceAll(/./g, (digit) => String.fromCharCode(97 + parseInt(digit, 16)));
  return { manifestId, origin, windowClass: `crx_${browserId}` };
}

/** What the server answers for the app's own addresses. It never changes: scripts fill the page. */
export function isolatedAppFile(
  name: string,
  url: string | undefined,
  icon: Buffer,
): { type: string; body: string | Buffer } | null {
  switch (url) {
    case '/.well-known/manifest.webmanifest':
      return { type: 'application/manifest+json', body: JSON.stringify(manifest(name)) };
    case '/icon.png':
      return { type: 'image/png', body: icon };
    case '/index.html': {
      const style = 'html,body{margin:0;height:100%;overflow:hidden}';
      const body = `<!doctype html><meta charset="utf-8"><style>${style}</style><body>`;
      return { type: 'text/html; charset=utf-8', body };
    }
    default:
      return null;
  }
}

function manifest(name: string): object {
  const policies = ['controlled-frame', 'clipboard-read', 'clipboard-write', 'idle-detection'];
  return {
    name,
    short_name: name,
    version: '1.0.0',
    id: '/',
    start_url: '/index.html',
    scope: '/',
    display: 'standalone',
    icons: [{ src: '/icon.png', sizes: '144x144', type: 'image/png', purpose: 'any' }],
    permissions_policy: Object.fromEntries(
      ['cross-origin-isolated', ...policies].map((policy) => [policy, ['self']]),
    ),
  };
}

/** The browser adds itself to the desktop's programs; started from there it would lack its host. */
export function removeLauncher({ windowClass }: IsolatedApp): void {
  const name = `chrome-${windowClass.slice('crx_'.length)}-Default`;
  const data = process.env.XDG_DATA_HOME ?? path.join(homedir(), '.local/share');
  rmSync(path.join(data, 'applications', `${name}.desktop`), { force: true });
  const icons = path.join(data, 'icons/hicolor');
  for (const size of foldersIn(icons)) {
    rmSync(path.join(icons, size, 'apps', `${name}.png`), { force: true });
  }
}

function foldersIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

function sha256(value: string | Buffer): Buffer {
  return createHash('sha256').update(value).digest();
}

function base32(bytes: Buffer): string {
  const bits = [...bytes].map((byte) => byte.toString(2).padStart(8, '0')).join('');
  return (bits.match(/.{5}/g) ?? []).map((five) => BASE32[parseInt(five, 2)]).join('');
}
