import { expect, it } from 'vitest';
import { nodeWire } from './wire.ts';

it('carries what JSON would lose: bytes, undefined, and data that looks like a mark', () => {
  const data = {
    bytes: new Uint8Array([0, 127, 255]),
    list: [undefined, null, 'text', 1.5, true],
    $bytes: 'a text of the data’s own',
    $undefined: { $$: 1 },
    ['__proto__']: 'no prototype',
  };
  expect(nodeWire.decode(nodeWire.encode(data))).toEqual(data);
  expect(nodeWire.decode(nodeWire.encode(undefined))).toBeUndefined();
});
