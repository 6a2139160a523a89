/**
 * Source code as Markdown that shows it as one code block. Its fence is longer than any in the code,
 * so nothing in a file can end the block.
 */
export function fencedCode(code: string, lang: string): string {
  let length = 4;
  for (const [run] of code.matchAll(/`{4,}/g)) length = Math.max(length, run.length + 1);
  const fence = '`'.repeat(length);
  return `${fence}${lang}\n${code.replace(/\n$/, '')}\n${fence}`;
}

/** The other way round. Undefined for a document with anything else in it. */
export function parseFencedCode(markdown: string): { code: string; lang: string } | undefined {
  const [, fence = '', lang = '', code = ''] =
    /^(`{4,})([^`\s]*)\n([^]*)\n\1$/.exec(markdown) ?? [];
  return fence && !code.includes(fence) ? { code, lang } : undefined;
}
