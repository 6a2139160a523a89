import type { SearchHit, WorkFiles } from './projectFiles.ts';

/** Where the agent writes down what it was asked. It is no part of what it looks for. */
export const NOTES_FILE = 'NOTES.md';

/** The lines of the project that a message is about. */
export async function searchProject(request: string, files: WorkFiles): Promise<SearchHit[]> {
  const words = searchWords(request);
  const found = words.length > 0 ? await files.search(words) : [];
  return found.filter(({ path }) => path !== NOTES_FILE);
}

/** The file with most of these lines; without any, the one that tells about the project. */
export async function fileToRead(
  hits: readonly SearchHit[],
  files: WorkFiles,
): Promise<string | undefined> {
  return mostOftenHit(hits) ?? (await firstFileToRead(files));
}

const COMMON_WORDS: ReadonlySet<string> = new Set(
  'about after also and are can could does for from have help how into its just like make more need not please should some that the then there this want was what when where which why will with would you your'.split(
    ' ',
  ),
);

/** Names and longer words; Chinese has no blanks between words, so each pair of signs counts. */
export function searchWords(request: string): string[] {
  const latin = request.match(/[\w$-]{3,}/g) ?? [];
  const chinese = (request.match(/\p{Script=Han}{2,}/gu) ?? []).flatMap(
    (signs) => signs.match(/../gu) ?? [],
  );
  const words = [...latin.filter((word) => !COMMON_WORDS.has(word.toLowerCase())), ...chinese];
  return [...new Set(words)].slice(0, 8);
}

function mostOftenHit(hits: readonly SearchHit[]): string | undefined {
  const counts = new Map<string, number>();
  for (const { path } of hits) counts.set(path, (counts.get(path) ?? 0) + 1);
  return [...counts].toSorted(([, a], [, b]) => b - a)[0]?.[0];
}

async function firstFileToRead(files: WorkFiles): Promise<string | undefined> {
  const names = await files.list();
  return names.find((name) => /^readme/i.test(name)) ?? names[0];
}
