import { bundledLanguages } from 'shiki/langs';
import { describe, expect, it } from 'vitest';
import { decodeBase64Text } from './decodeBase64Text.ts';
import { CODE_LANGUAGES, codeLanguageOf, fileIconName, filePreviewKind } from './fileKinds.ts';

it.each([
  ['src/App.TSX', 'tsx'],
  ['deploy/DOCKERFILE', 'dockerfile'],
  ['Dockerfile.dev', ''],
  ['.bashrc', ''],
  ['v1.go/README', ''],
  ['a.constructor', ''],
])('reads the language of %s as “%s”', (path, lang) => {
  expect(codeLanguageOf(path)).toBe(lang);
});

it('names languages as the highlighter does', () => {
  const unknown = Object.values(CODE_LANGUAGES).filter((lang) => !(lang in bundledLanguages));
  expect(unknown).toEqual([]);
});

it.each([
  ['README.md', undefined, 'file', 'markdown'],
  ['logo.svg', 'image/svg+xml', 'image', undefined],
  ['scan', 'application/PDF', 'filepdf', 'pdf'],
  ['photo.JPG', undefined, 'image', 'image'],
  ['answer', 'application/json; charset=utf-8', 'filecode', 'text'],
  ['notes', 'text/markdown', 'file', 'markdown'],
  ['app.zip', 'application/zip', 'filecode', undefined],
])('shows %s of type %s with the icon %s, as %s', (name, type, icon, kind) => {
  expect([fileIconName(name, type), filePreviewKind(name, type)]).toEqual([icon, kind]);
});

describe('decodeBase64Text', () => {
  const zeroAt = (position: number) => `${'a'.repeat(position)}\0`;
  const bytesOf = (text: string) => new TextEncoder().encode(text);
  const half = bytesOf('茶茶').subarray(0, 5);

  it.each([
    { why: 'Chinese', bytes: bytesOf('茶'), text: '茶' },
    { why: 'a zero among the first 8000 bytes', bytes: bytesOf(zeroAt(7999)) },
    { why: 'a zero behind them', bytes: bytesOf(zeroAt(8000)), text: zeroAt(8000) },
    { why: 'another encoding', bytes: Uint8Array.of(0xb2, 0xe8) },
    { why: 'half a character at the end', bytes: half },
    { why: 'the same in a file that was cut', bytes: half, truncated: true, text: '茶' },
  ])('takes $why for what it is', ({ bytes, truncated, text }) => {
    const content_base64 = btoa(String.fromCharCode(...bytes));
    expect(decodeBase64Text({ content_base64, truncated })).toBe(text);
  });

  it('takes what isn’t base64 for a binary file', () => {
    expect(decodeBase64Text({ content_base64: '茶' })).toBeUndefined();
  });
});
