// Agents name files in code spans. Those that surely are one can be opened with a click; a wrong
// guess would turn ordinary code into a dead button, so everything doubtful stays code.

const MAX_LENGTH = 300;
const NOT_IN_PATHS = /[\s"'`<>(){}[\]*?$|;&=,!@^%\\]/;
const SCHEME = /^[a-z][a-z0-9+.-]*:/i;
/** Line, or line and column. */
const POSITION = /:\d+(?::\d+)?$/;

/** `console.log` looks like a log file. */
const CODE_OBJECTS = new RegExp(
  `^(?:${[
    'console|logger|log|window|document|process|globalThis|self|this|Math|JSON|Object|Array',
    'Promise|Date|Number|String|os|fs|path|sys|np|pd',
  ].join('|')})\\.`,
);

const EXTENSIONS = [
  'md markdown mdx txt rst json jsonc jsonl yaml yml toml ini cfg conf lock csv tsv log html htm',
  'css scss less js jsx mjs cjs ts tsx mts cts vue svelte py ipynb go rs java kt kts swift rb php',
  'c h cc cpp hpp cs sh bash zsh ps1 sql xml svg png jpg jpeg gif webp pdf doc docx xls xlsx ppt',
  'pptx proto graphql gradle tf',
];
const HAS_EXTENSION = new RegExp(
  `[^/]\\.(?:${EXTENSIONS.join(' ').replaceAll(' ', '|')})$|\\.env\\.example$`,
  'i',
);
const HAS_KNOWN_NAME =
  /(?:^|\/)(?:Makefile|Dockerfile|LICENSE|README|CHANGELOG|AGENTS|CLAUDE|Gemfile|Procfile)$/;

/** The path that a code span names, without line and column; null when it names none. */
export function filePathOf(code: string): string | null {
  const text = code.trim();
  if (text.length > MAX_LENGTH || NOT_IN_PATHS.test(text) || text.startsWith('-')) return null;

  const path = text.replace(POSITION, '');
  if (SCHEME.test(path) || (!path.includes('/') && CODE_OBJECTS.test(path))) return null;
  return HAS_EXTENSION.test(path) || HAS_KNOWN_NAME.test(path) ? path : null;
}
