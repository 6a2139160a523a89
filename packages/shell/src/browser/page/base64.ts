import type { Base64 } from '../../wire.ts';

/** A page's way to carry bytes as text. Pages get this function's source: it must stand alone. */
export function createPageBase64(): Base64 {
  return {
    encode(bytes) {
      let binary = '';
      // Longer argument lists overflow the stack.
      for (let start = 0; start < bytes.length; start += 0x8000) {
        // Spread instead, the same takes a hundred times as long.
        binary += String.fromCharCode.apply(null, bytes.subarray(start, start + 0x8000) as never);
      }
      return btoa(binary);
    },
    decode(text) {
      const binary = atob(text);
      const bytes = new Uint8Array(binary.length);
      for (let index = 0; index < binary.length; index += 1) {
        bytes[index] = binary.charCodeAt(index);
      }
      return bytes;
    },
  };
}
