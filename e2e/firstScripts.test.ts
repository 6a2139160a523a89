import { globSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, it } from 'vitest';

const PAGE = path.join(import.meta.dirname, '../apps/desktop/dist/renderer');

/** All that the page must load and compile before anything shows. */
function firstScripts(): string[] {
  const page = readFileSync(path.join(PAGE, 'index.html'), 'utf8');
  const files = [...page.matchAll(/(?:src|href)="\.\/(assets\/[^"]+\.js)"/g)];
  return files.map(([, file]) => readFileSync(path.join(PAGE, file!), 'utf8'));
}

it('starts without the transcript and Markdown, which load with their first use', () => {
  const scripts = firstScripts().join('\n');
  expect(scripts).toContain('data-kb');
  // A class of the transcript, and the name that the cleaner of HTML gives itself.
  for (const late of ['tl-scroll', 'DOMPurify']) expect(scripts).not.toContain(late);
  // In kilobytes. What breaks this most likely has no need to be there at the start.
  expect(gzipSync(scripts).length / 1024).toBeLessThan(385);
});

it('has each later part loaded by what helps when that fails', () => {
  const source = path.join(import.meta.dirname, '../web-user/src');
  const exclude = ['**/*.test.{ts,tsx}', 'gallery/**', 'testing/**'];
  const bareImport = /(?<!(?:latePart|latePage|loadCode|typeof )[^;]*)\bimport\([^)]*/;
  const files = globSync('**/*.{ts,tsx}', { cwd: source, exclude });
  const bare = files.flatMap((file) => {
    const found = bareImport.exec(readFileSync(path.join(source, file), 'utf8'));
    return found ? [`${file}: ${found[0]}`] : [];
  });
  expect(files.length).toBeGreaterThan(100);
  expect(bare).toEqual([]);
});
