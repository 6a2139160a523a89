const CONVERTED_TYPES = [
  'image/heic',
  'image/heif',
  'image/heic-sequence',
  'image/heif-sequence',
  'image/tiff',
];

/** A picture in a format that agents can't read, and that is sent as JPEG. */
export function isConvertibleImage({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return CONVERTED_TYPES.includes(type) || /\.(?:heic|heif|tiff?)$/i.test(name);
}

/** The converted picture under the name of the picked one. */
export function jpegFile(jpeg: Blob, { name, lastModified }: File): File {
  const stem = name.replace(/\.[^./\\]*$/, '');
  return new File([jpeg], `${stem}.jpg`, { type: 'image/jpeg', lastModified });
}

/** The picked picture's format, as the user knows it. */
export function formatOf({ name }: Pick<File, 'name'>): string {
  return name.slice(name.lastIndexOf('.') + 1).toUpperCase();
}
