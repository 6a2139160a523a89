export interface Wire {
  encode: (value: unknown) => string;
  decode: (text: string) => unknown;
}

export interface Base64 {
  encode: (bytes: Uint8Array) => string;
  decode: (text: string) => Uint8Array;
}

/**
 * Plain data as text, for the way between page and host. Unlike JSON it keeps byte arrays and tells
 * `undefined` from null. Pages get this function's source: it must stand alone.
 */
export function createWire(base64: Base64): Wire {
  function pack(value: unknown): unknown {
    if (value === undefined) return { $undefined: true };
    if (value === null || typeof value !== 'object') return value;
    if (value instanceof Uint8Array) return { $bytes: base64.encode(value) };
    if (Array.isArray(value)) return value.map(pack);
    if ('toJSON' in value) return value;
    // A field of the data's own that looks like one of the two marks gets a second "$".
    return Object.fromEntries(
      Object.entries(value).map(([key, item]) => [
        key.startsWith('$') ? `$${key}` : key,
        pack(item),
      ]),
    );
  }

  function unpack(value: unknown): unknown {
    if (value === null || typeof value !== 'object') return value;
    if (Array.isArray(value)) return value.map(unpack);
    if ('$undefined' in value) return undefined;
    if ('$bytes' in value) return base64.decode(value.$bytes as string);
    return Object.fromEntries(
      Object.entries(value).map(([key, item]) => [
        key.startsWith('$') ? key.slice(1) : key,
        unpack(item),
      ]),
    );
  }

  return {
    encode: (value) => JSON.stringify(pack(value)),
    decode: (text) => unpack(JSON.parse(text)),
  };
}

/** The host's end. */
export const nodeWire = createWire({
  encode: (bytes) =>
    Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  // Copied out of Node's shared pool: a plain array of its own, as the sender had it.
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
});
