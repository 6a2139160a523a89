import { expect, it, vi } from 'vitest';
import { randomId } from './randomId.ts';

const UUID_4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

it('makes a UUID where the browser offers random bytes alone, and nothing weaker', () => {
  const getRandomValues = (bytes: Uint8Array) => bytes.fill(0xff);
  vi.stubGlobal('crypto', { getRandomValues });
  expect(randomId()).toMatch(UUID_4);

  vi.stubGlobal('crypto', {});
  expect(() => randomId()).toThrow('crypto.getRandomValues');
});
