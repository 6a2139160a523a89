import path from 'node:path';

const EXTENSIONS = words(`
  .txt .md .markdown .mdx .rst .adoc .log .csv .tsv .json .jsonc .json5 .yaml .yml .toml .ini
  .cfg .conf .env .xml .svg .html .htm .css .scss .sass .less .js .mjs .cjs .jsx .ts .mts .cts
  .tsx .vue .svelte .astro .go .rs .java .kt .kts .scala .swift .m .mm .c .h .cc .cpp .cxx .hpp
  .hh .cs .fs .rb .php .lua .dart .ex .exs .erl .hs .ml .clj .sql .graphql .gql .proto .prisma
  .tf .hcl .gradle .lock .gitignore .gitattributes .editorconfig .dockerignore .patch .diff
`);
/** Files that go without an extension. */
const NAMES = words(`
  makefile dockerfile license readme changelog procfile gemfile rakefile brewfile justfile
  codeowners .env .gitignore .gitattributes .editorconfig .dockerignore
`);

/** Whether a file's name says that it holds text or code. Scripts that run when opened don't count. */
export function isEditableText(file: string): boolean {
  const name = path.basename(file).toLowerCase();
  const extension = path.extname(name);
  return extension === '' ? NAMES.has(name) : EXTENSIONS.has(extension);
}

function words(text: string): ReadonlySet<string> {
  return new Set(text.trim().split(/\s+/));
}
