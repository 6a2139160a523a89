import type { Base64 } from '../../wire.ts';

/** What browsers have and the types of this project don't know yet. */
interface NativeBase64 {
  toBase64: () => string;
  fromBase64: (text: string) => Uint8Array;
}

/** A page's way to carry bytes as text. Pages get this function's source: it must stand alone. */
export function createPageBase64(): Base64 {
  const bytesOf = Uint8Array as unknown as NativeBase64;
  return {
    encode: (bytes) => (bytes as unknown as NativeBase64).toBase64(),
    decode: (text) => bytesOf.fromBase64(text),
  };
}
