import { expect, it } from 'vitest';
import { buildCsp, uploadOrigins } from './csp.ts';

const site = { apiBase: 'https://api.test/', blobOrigin: '', previewDomain: '' };

it('allows what the interface needs, and nothing else', () => {
  const policy = buildCsp({
    ...site,
    blobOrigin: 'https://blob.test',
    previewDomain: 'previews.test',
  });
  expect(policy).toBe(
    "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; " +
      "img-src 'self' data: blob: https:; font-src 'self' data:; " +
      "connect-src 'self' https://api.test https://blob.test wss://api.test; " +
      'frame-src https://api.test https://*.previews.test blob:; ' +
      "worker-src 'self' blob:; object-src 'none'; base-uri 'none'; form-action 'none'; " +
      "frame-ancestors 'none'",
  );
});

it.each([
  { ...site, has: "connect-src 'self' https://api.test wss://api.test;" },
  { ...site, previewDomain: 'Previews.test', has: 'frame-src https://api.test blob:;' },
  {
    ...site,
    previewDomain: 'previews.localhost',
    has: 'frame-src https://api.test http://*.previews.localhost:* blob:;',
  },
  {
    ...site,
    apiBase: 'http://localhost:5173',
    has: "connect-src 'self' http://localhost:5173 ws://localhost:5173;",
  },
  {
    ...site,
    apiBase: 'http://localhost:5173',
    has: "img-src 'self' data: blob: https: http://localhost:5173;",
  },
])('names only what there is: $has', ({ has, ...options }) => {
  expect(buildCsp(options)).toContain(has);
});

it.each([
  { blobOrigin: 'https://Blob.test:443/', origins: ['https://api.test', 'https://blob.test'] },
  { blobOrigin: 'https://api.test', origins: ['https://api.test'] },
  { blobOrigin: 'http://blob.test', origins: ['https://api.test'] },
  { blobOrigin: 'https://blob.test/bucket', origins: ['https://api.test'] },
  { blobOrigin: 'https://user@blob.test', origins: ['https://api.test'] },
])('takes $blobOrigin for a blob store: $origins', ({ blobOrigin, origins }) => {
  expect(uploadOrigins(site.apiBase, blobOrigin)).toEqual(origins);
});
