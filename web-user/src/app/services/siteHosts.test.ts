import { realtimeUrlOf } from '@qd/core/realtime/realtimeUrl.ts';
import { describe, expect, it } from 'vitest';
import { pageRealtimeUrl } from './realtime.ts';
import { isSecondSiteHost, serverHostOf, siteHostAliases, siteUrlFor } from './siteHosts.ts';

const CONSOLE = 'console.tolvenar.example';
const SECOND_CONSOLE = 'console.cn.tolvenar.example';

describe('siteUrlFor', () => {
  it.each([
    [`https://${CONSOLE}/keys?a=1#b`, `https://${SECOND_CONSOLE}/keys?a=1#b`],
    ['https://tolvenar.example/legal/terms', 'https://api.cn.tolvenar.example/legal/terms'],
    [` HTTPS://Console.Tolvenar.example `, `HTTPS://${SECOND_CONSOLE}`],
    [`http://${CONSOLE}/`, `http://${CONSOLE}/`],
    [`https://${CONSOLE}:8443/`, `https://${CONSOLE}:8443/`],
    [`https://${CONSOLE}@evil.example/`, `https://${CONSOLE}@evil.example/`],
    ['https://constructor/', 'https://constructor/'],
  ])('leads from %s to %s on the second site', (link, url) => {
    expect(siteUrlFor(link, 'CLOUD.CN.tolvenar.example:443')).toBe(url);
    expect(siteUrlFor(link, 'cloud.tolvenar.example')).toBe(link.trim());
  });
});

it('knows the second site by its domain, not by a similar one', () => {
  expect(isSecondSiteHost('cn.tolvenar.example')).toBe(true);
  expect(isSecondSiteHost('evilcn.tolvenar.example')).toBe(false);
});

it('pairs the hosts of both sites, and names the server as links do', () => {
  expect(siteHostAliases('Cloud.tolvenar.example')).toEqual([
    'cloud.tolvenar.example',
    'cloud.cn.tolvenar.example',
  ]);
  expect(siteHostAliases('cloud.cn.tolvenar.example')[1]).toBe('cloud.tolvenar.example');
  expect(siteHostAliases('localhost:8080')).toEqual(['localhost:8080']);

  expect(serverHostOf(() => 'wss://cloud.cn.tolvenar.example/v1/ws')).toBe(
    'cloud.tolvenar.example',
  );
  expect(serverHostOf(() => 'wss://cloud.tolvenar.example/v1/ws')).toBe('cloud.tolvenar.example');
  expect(serverHostOf(() => 'nowhere')).toBeUndefined();
});

it.each([
  ['https://cloud.example', 'wss://cloud.example/v1/ws'],
  ['http://localhost:8080/api/?site=2', 'ws://localhost:8080/api/v1/ws?site=2'],
])('finds the realtime socket of %s at %s', (apiBase, url) => {
  expect(realtimeUrlOf(apiBase)).toBe(url);
});

it('finds the realtime socket of a page at its own host', () => {
  expect(pageRealtimeUrl({ protocol: 'https:', host: 'a.example:1' })).toBe(
    'wss://a.example:1/v1/ws',
  );
  expect(pageRealtimeUrl({ protocol: 'http:', host: 'a.example' })).toBe('ws://a.example/v1/ws');
});
