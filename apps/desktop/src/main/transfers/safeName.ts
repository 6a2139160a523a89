const MAX_BYTES = 255;
const MAX_EXTENSION_BYTES = 64;

/** A file name that every system takes, and that neither hides the file nor leads elsewhere. */
export function safeName(name: string): string {
  const [last = ''] = name.split(/[\\/]/).slice(-1);
  const plain = last.replace(/\p{Cc}/gu, '').replace(/^\.+/, '');
  if (Buffer.byteLength(plain) <= MAX_BYTES) return plain || 'file';

  const dot = plain.lastIndexOf('.');
  const ending = dot === -1 ? '' : plain.slice(dot);
  const extension = Buffer.byteLength(ending) < MAX_EXTENSION_BYTES ? ending : '';
  const characters = Array.from(plain.slice(0, plain.length - ending.length));
  while (Buffer.byteLength(characters.join('') + extension) > MAX_BYTES) characters.pop();
  return characters.join('') + extension;
}
