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
