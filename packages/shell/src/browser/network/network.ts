import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Never through a proxy: the runtime's own server and local services. */
const LOCAL = 'localhost,127.0.0.1,::1';

interface ProxySettings {
  HTTP_PROXY?: string;
  HTTPS_PROXY?: string;
  NO_PROXY?: string;
}

/**
 * Sends what this process fetches the way of the system: through its proxy, trusting its
 * certificates. Proxies that a script chooses are not followed.
 */
export async function useSystemNetwork(): Promise<void> {
  // Loaded with the first use: they would be half of what a small program loads at its start.
  const [{ default: http }, { default: tls }] = await Promise.all([
    import('node:http'),
    import('node:tls'),
  ]);
  const certificates = [...tls.getCACertificates('default'), ...tls.getCACertificates('system')];
  tls.setDefaultCACertificates([...new Set(certificates)]);

  const proxy = proxyFromEnvironment() ?? (await systemProxy().catch(() => null));
  if (proxy) {
    const exceptions = [LOCAL, proxy.NO_PROXY].filter(Boolean).join(',');
    http.setGlobalProxyFromEnv({ ...proxy, NO_PROXY: exceptions });
  }
}

function proxyFromEnvironment(): ProxySettings | null {
  const read = (name: string) => process.env[name] ?? process.env[name.toLowerCase()];
  const settings = {
    HTTP_PROXY: read('HTTP_PROXY'),
    HTTPS_PROXY: read('HTTPS_PROXY'),
    NO_PROXY: read('NO_PROXY'),
  };
  return (settings.HTTP_PROXY ?? settings.HTTPS_PROXY) ? settings : null;
}

async function systemProxy(): Promise<ProxySettings | null> {
  switch (process.platform) {
    case 'darwin':
      return macProxy((await run('/usr/sbin/scutil', ['--proxy'])).stdout);
    case 'win32': {
      const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';
      return windowsProxy((await run('reg', ['query', key])).stdout);
    }
    default:
      return gnomeProxy(
        (await run('gsettings', ['list-recursively', 'org.gnome.system.proxy'])).stdout,
      );
  }
}

/** Lines like `org.gnome.system.proxy.http host '10.0.0.1'`. */
export function gnomeProxy(settings: string): ProxySettings | null {
  const read = (key: string) =>
    new RegExp(`^org\\.gnome\\.system\\.proxy${key} (.*)$`, 'm')
      .exec(settings)?.[1]
      ?.replaceAll(/^'|'$/g, '') ?? '';
  const address = (kind: string) => {
    const host = read(`\\.${kind} host`);
    return host === '' ? undefined : `http://${host}:${read(`\\.${kind} port`)}`;
  };
  if (read(' mode') !== 'manual') return null;
  const exceptions = [...read(' ignore-hosts').matchAll(/[\w.:*-]+/g)].map(([host]) => host);
  return {
    HTTP_PROXY: address('http'),
    HTTPS_PROXY: address('https'),
    NO_PROXY: exceptions.join(','),
  };
}

/** Lines like `  HTTPSProxy : 10.0.0.1`. */
export function macProxy(settings: string): ProxySettings | null {
  const read = (key: string) => new RegExp(`^\\s*${key} : (.*)$`, 'm').exec(settings)?.[1];
  const address = (kind: string) =>
    read(`${kind}Enable`) === '1'
      ? `http://${read(`${kind}Proxy`)}:${read(`${kind}Port`)}`
      : undefined;
  const proxy = { HTTP_PROXY: address('HTTP'), HTTPS_PROXY: address('HTTPS') };
  return (proxy.HTTP_PROXY ?? proxy.HTTPS_PROXY) ? proxy : null;
}

/** Lines like `    ProxyServer    REG_SZ    10.0.0.1:8080`. */
export function windowsProxy(settings: string): ProxySettings | null {
  const read = (key: string) =>
    new RegExp(`^\\s*${key}\\s+REG_\\w+\\s+(.*?)\\s*$`, 'm').exec(settings)?.[1];
  const server = read('ProxyServer');
  if (Number(read('ProxyEnable')) !== 1 || !server) return null;
  const address = (kind: string) => {
    const own = new RegExp(`${kind}=([^;]+)`).exec(server)?.[1];
    const shared = server.includes('=') ? undefined : server;
    return own || shared ? `http://${own ?? shared}` : undefined;
  };
  return {
    HTTP_PROXY: address('http'),
    HTTPS_PROXY: address('https'),
    NO_PROXY: read('ProxyOverride')?.replaceAll(';', ','),
  };
}
