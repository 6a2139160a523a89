/*
 * Checks how a build setting becomes a site, and what each site gives for its legal links and
 * update feed.
 */
import { expect, it } from 'vitest';
import { fallbackSiteOf, legalLinksOf, SITES, siteHost, updateFeedOf } from './site.ts';

const setting = {
  apiBase: 'https://api.test:8443/',
  gatewayBase: 'https://gateway.test/v1//',
  consoleBase: 'https://console.test',
  updateBase: 'https://updates.test/desktop/',
};

// Slashes at the end go, however many: '/v1//' becomes '/v1'. The host keeps its port.
it('makes a fallback site of its four addresses', () => {
  const site = fallbackSiteOf(setting)!;
  expect(site.gatewayBase).toBe('https://gateway.test/v1');
  expect(siteHost(site)).toBe('api.test:8443');
  expect(legalLinksOf(site).terms).toBe('https://gateway.test/v1/legal/terms');
  expect(updateFeedOf(site, 'latest')).toBe('https://updates.test/desktop/latest');
});

// One unusable address is enough to refuse the whole setting, be it empty or not http or https.
it.each([
  null,
  'https://api.test',
  { ...setting, updateBase: '' },
  { ...setting, apiBase: 'ftp://a' },
])('makes none of %j', (incomplete) => {
  expect(fallbackSiteOf(incomplete)).toBeNull();
});

it('leaves the primary site’s links and feed to the brand and the package', () => {
  expect(legalLinksOf(SITES.primary).terms).toBe('https://tolvenar.example/legal/terms');
  expect(updateFeedOf(SITES.primary, 'latest')).toBeNull();
});
