import { fileBaseName } from '@qd/core/domain/subagents/stepLabel.ts';

// Tells from a command line alone whether it runs tests. Agents write these lines, and some hold
// whole files, so that every step here takes time in proportion to the line's length.

const wordSet = (words: string): ReadonlySet<string> => new Set(words.split(' '));

/** Run the command that follows them. */
const WRAPPERS = wordSet(
  'env time timeout nice nohup sudo npx bunx pnpx xvfb-run caffeinate exec command',
);
/** The same, when `run` comes next. */
const RUNNERS = wordSet('uv poetry pipenv hatch');
const PACKAGE_MANAGERS = wordSet('npm pnpm yarn bun');
const PACKAGE_EXECUTORS = wordSet('exec dlx x');
const OPTIONS_WITH_VALUE = wordSet('-F --filter -C --dir --prefix -w --workspace --cwd');

const TEST_RUNNERS = wordSet(
  'vitest jest pytest py.test mocha ava karma cypress rspec phpunit ctest tox nox nextest',
);
/** Test when told to: `go test`. */
const TOOLCHAINS = wordSet(
  'go cargo swift deno dotnet mvn gradle gradlew flutter dart mix zig playwright',
);
const TASK_RUNNERS = wordSet('make just task');
const SHELLS = wordSet('bash sh zsh');

const TEST_SCRIPT = /^(?:t|tst|tests?|e2e)$|^(?:tests?|e2e)[:_-]|[:_-](?:tests?|e2e)$/;
const TEST_FILE = /(?:^|[-_.])(?:tests?|e2e)(?:[-_.][\w.-]*)?$/;
const FILE_NAME_MAX = 255;

/** Quoted texts and escaped characters, and what stands between two commands. */
const SHELL_TOKEN = /"(?:[^"\\]+|\\.)*"?|'[^']*'?|\\.|(?<split>&&|\|\|?|[;\n])/gs;

/** Whether any command of the line runs tests. */
export function isTestCommand(line: string): boolean {
  return splitShellSegments(line).some((segment) => {
    const [first, ...args] = withoutPrefixes(wordsOf(segment));
    return first !== undefined && isTest(first, args);
  });
}

/** The single commands of a line. Some may be empty. */
export function splitShellSegments(line: string): string[] {
  const segments: string[] = [];
  let start = 0;
  for (const { 0: token, index, groups } of line.matchAll(SHELL_TOKEN)) {
    if (groups?.split === undefined) continue;
    segments.push(line.slice(start, index));
    start = index + token.length;
  }
  return [...segments, line.slice(start)];
}

/** The words of a command, without the brackets around a group of commands. */
function wordsOf(segment: string): string[] {
  let start = 0;
  let end = segment.length;
  while (start < end && /[({\s]/.test(segment.charAt(start))) start += 1;
  while (start < end && /[)}\s]/.test(segment.charAt(end - 1))) end -= 1;
  return start === end ? [] : segment.slice(start, end).split(/\s+/);
}

function withoutPrefixes(words: readonly string[]): readonly string[] {
  let start = 0;
  let length: number;
  do {
    length = prefixLength(words[start], words[start + 1]);
    start += length;
  } while (length > 0);
  return words.slice(start);
}

/** How many of the next two words only say how the command is run. */
function prefixLength(first = '', second = ''): number {
  if (/^[a-z_]\w*=/i.test(first)) return 1;
  if (WRAPPERS.has(first)) return /^(?:-|\d+[smh]?$)/.test(second) ? 2 : 1;
  if (RUNNERS.has(first)) return second === 'run' ? 2 : 0;
  if (/^python[\d.]*$/.test(first)) return second === '-m' ? 2 : 0;
  return PACKAGE_MANAGERS.has(first) && PACKAGE_EXECUTORS.has(second) ? 2 : 0;
}

function isTest(first: string, args: readonly string[]): boolean {
  const program = fileBaseName(first);
  const [action = ''] = args;

  if (TEST_RUNNERS.has(program) || program === 'unittest') return true;
  if (program === 'xcodebuild') {
    return args.some((arg) => arg === 'test' || arg === 'test-without-building');
  }
  if (TASK_RUNNERS.has(program)) {
    return args.some(
      (arg) =>
        (!/^-|=/.test(arg) && TEST_SCRIPT.test(arg)) || (program === 'make' && arg === 'check'),
    );
  }
  if (PACKAGE_MANAGERS.has(program)) return isTestScript(scriptOf(args));
  if (TOOLCHAINS.has(program)) {
    return action === 'test' || (program === 'cargo' && action === 'nextest');
  }
  if (SHELLS.has(program)) {
    const file = args.find((arg) => !arg.startsWith('-')) ?? '';
    return file.endsWith('.sh') && isTestFile(fileBaseName(file));
  }
  return first.includes('/') && isTestFile(program);
}

function isTestFile(name: string): boolean {
  return name.length <= FILE_NAME_MAX && TEST_FILE.test(name);
}

function isTestScript(script: string | undefined): boolean {
  return script !== undefined && (TEST_SCRIPT.test(script) || TEST_RUNNERS.has(script));
}

/** What a package manager is asked to run. */
function scriptOf(args: readonly string[]): string | undefined {
  const [action, ...rest] = withoutOptions(args);
  return action === 'run' || action === 'run-script' ? withoutOptions(rest)[0] : action;
}

function withoutOptions(args: readonly string[]): readonly string[] {
  let start = 0;
  while (args[start]?.startsWith('-')) start += OPTIONS_WITH_VALUE.has(args[start] ?? '') ? 2 : 1;
  return args.slice(start);
}
