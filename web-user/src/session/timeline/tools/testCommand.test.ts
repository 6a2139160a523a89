/*
 * Checks how a command line is split, which commands count as tests, and that huge lines are
 * judged quickly.
 */
import { expect, it } from 'vitest';
import { cpuTimeMs } from '#testing/cpuTime.ts';
import { isTestCommand, splitShellSegments } from './testCommand.ts';

// A single `&` doesn't split, nor does a separator that is quoted or escaped. A quote that is
// never closed reaches to the end of the line.
it.each([
  ['cd app && npm test | tail', ['cd app ', ' npm test ', ' tail']],
  ['a || b; c\nd', ['a ', ' b', ' c', 'd']],
  ['serve & wait', ['serve & wait']],
  [`echo "a | \\"b\\" && c" 'd;' e\\;f`, [`echo "a | \\"b\\" && c" 'd;' e\\;f`]],
  [`echo 'never closed; x`, [`echo 'never closed; x`]],
])('splits %j into its commands', (line, segments) => {
  expect(splitShellSegments(line)).toEqual(segments);
});

it.each([
  'cd app && npm run test:unit',
  'pnpm --filter web test',
  'yarn --silent run --cwd web e2e',
  'npm exec vitest',
  'bun x jest --watch',
  'npx vitest run',
  'uv run pytest -q',
  'python3.12 -m pytest',
  'python -m unittest',
  'CI=1 go test ./...',
  'timeout 60 cargo nextest run',
  'sudo -E env A=1 nice -5 ctest',
  'bash -e scripts/run-tests.sh',
  './e2e.sh',
  './node_modules/.bin/jest',
  'make check',
  'just lint test-web',
  'xcodebuild -scheme App test',
  '(cd web && { mocha; })',
])('knows that `%s` tests', (line) => expect(isTestCommand(line)).toBe(true));

// Near misses: `check` counts for `make` only, `test` after `--prefix` is a folder, `attest` has
// no separator before `test`, and `e2e.sh` has no slash to show that it is a path.
it.each([
  'make build',
  'make VERSION=test',
  'just check',
  'go build',
  'pnpm -r build',
  'npm --prefix test install',
  'npm run',
  'bash deploy.sh',
  'bash attest.sh',
  'e2e.sh',
  'echo "a | pytest"',
  'grep -rn test src',
  'CI=1',
  '',
])('knows that `%s` does not', (line) => expect(isTestCommand(line)).toBe(false));

// Long runs of brackets, prefixes, slashes, escapes and commands, where a step that starts over at
// each character would take time in the square of the length.
it.each([
  `echo ${'(} '.repeat(50_000)}x`,
  'A=1 '.repeat(50_000),
  `./${'-test'.repeat(50_000)}!`,
  `${'/'.repeat(200_000)}x`,
  `"${'\\"'.repeat(100_000)}`,
  'cat a\n'.repeat(30_000),
])('takes little time for a line that is made to take long (%#)', (line) => {
  expect(cpuTimeMs(() => isTestCommand(line))).toBeLessThan(1000);
});
