import { expect, it } from 'vitest';
import { gnomeProxy, macProxy, windowsProxy } from './network.ts';

const proxy = { HTTP_PROXY: 'http://10.0.0.1:8080', HTTPS_PROXY: 'http://10.0.0.2:8443' };

it('reads the proxy from GNOME’s settings', () => {
  const settings = `org.gnome.system.proxy ignore-hosts ['localhost', '*.corp.test']
org.gnome.system.proxy mode 'manual'
org.gnome.system.proxy.http host '10.0.0.1'
org.gnome.system.proxy.http port 8080
org.gnome.system.proxy.https host '10.0.0.2'
org.gnome.system.proxy.https port 8443
`;
  expect(gnomeProxy(settings)).toEqual({ ...proxy, NO_PROXY: 'localhost,*.corp.test' });
  expect(gnomeProxy(settings.replace("'manual'", "'none'"))).toBeNull();
});

it('reads the proxy from macOS', () => {
  const settings = `<dictionary> {
  HTTPEnable : 1
  HTTPPort : 8080
  HTTPProxy : 10.0.0.1
  HTTPSEnable : 1
  HTTPSPort : 8443
  HTTPSProxy : 10.0.0.2
}`;
  expect(macProxy(settings)).toEqual(proxy);
  expect(macProxy(settings.replaceAll('Enable : 1', 'Enable : 0'))).toBeNull();
});

it.each([
  ['10.0.0.1:8080', 'http://10.0.0.1:8080', 'http://10.0.0.1:8080'],
  ['http=10.0.0.1:8080;https=10.0.0.2:8443', proxy.HTTP_PROXY, proxy.HTTPS_PROXY],
])('reads the proxy %s from Windows', (server, HTTP_PROXY, HTTPS_PROXY) => {
  const settings = `
    ProxyEnable    REG_DWORD    0x1
    ProxyServer    REG_SZ    ${server}
    ProxyOverride    REG_SZ    *.corp.test;<local>\r
`;
  const NO_PROXY = '*.corp.test,<local>';
  expect(windowsProxy(settings)).toEqual({ HTTP_PROXY, HTTPS_PROXY, NO_PROXY });
  expect(windowsProxy(settings.replace('0x1', '0x0'))).toBeNull();
});
