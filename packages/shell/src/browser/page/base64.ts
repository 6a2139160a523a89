import type { Base64 } from '../../wire.ts';

/** A page's way to carry bytes as text. Pages get this function's source: it must stand alone. */
export function createPageBase64(): Base64 {
  return {
    encode(bytes) {
      let binary = '';
      // Longer argument lists overflow the stack.
      for (let start = 0; start < bytes.length; start += 0x8000) {
        binary += String.fromCharCode(...bytes.subarray(start, start + 0x8000));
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
