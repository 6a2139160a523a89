/*
 * Changes sample files in the project while the scenario plays, and reports each change as a `git
 * commit` call. As an async generator it does the work step by step, when the next event is asked
 * for. `BEFORE` is the starting point, `COMMITS` the steps from there, and `ALL` the paths to
 * reset first.
 */
import { drawChart } from '../charts.ts';
import type { FileContents, ProjectFiles } from '../projectFiles.ts';
import { call, say, status, type ScenarioEvent } from '../scenario.ts';

/** Commits changes of every kind, some of them huge, to try out what shows changes. */
export async function* commitSamples(files: ProjectFiles): AsyncGenerator<ScenarioEvent> {
  // Somebody else puts things back first, so that each time the same changes follow.
  await files.replace(
    { ...Object.fromEntries(Object.keys(ALL).map((file) => [file, undefined])), ...BEFORE },
    'Put the samples back',
    { name: 'Lin Mei', email: 'lin@example.com' },
  );
  // The replacement is awaited before its call is yielded, so a failure ends the scenario without
  // reporting that commit. The index keeps the ids apart: `commit-0` to `commit-2`.
  for (const [index, { message, contents }] of COMMITS.entries()) {
    const command = `git commit -m ${JSON.stringify(message)}`;
    await files.replace(contents, message);
    yield* call(`commit-${index}`, 'Bash', { command }, message);
  }
  yield say(texts.answer);
  yield status({ status: 'turn_completed' });
}

/**
 * Repeatable filler without randomness. 7919 shares no factor with 60,000, so no number recurs in
 * that list: it starts with `1,tea-0`, `2,tea-7919`, `3,tea-15838`.
 */
const words = (length: number) =>
  Array.from({ length }, (_, index) => `${index + 1},tea-${(index * 7919) % length}\n`).join('');

const BEFORE: FileContents = {
  'samples/greeting.js': `export function greet(name) {
  const hour = new Date().getHours();
  const greeting = hour < 12 ? 'Good morning' : 'Hello';
  return greeting + ', ' + name;
}
`,
  'samples/old prices.txt': 'Longjing 128\nPu’er 96\n',
  'samples/文档/营业时间.md': '# 营业时间\n\n- 周一至周五：9:00 到 18:00\n- 周末休息\n',
};

/**
 * The order counts: the first step builds on `BEFORE`. `undefined` takes a path away, and
 * `welcome.js` is the old greeting with one word changed, so it can pass for a rename.
 */
const COMMITS: { message: string; contents: FileContents }[] = [
  {
    message: 'Tidy up the samples',
    contents: {
      'samples/greeting.js': undefined,
      'samples/welcome.js': String(BEFORE['samples/greeting.js']).replace('Hello', 'Welcome'),
      'samples/old prices.txt': undefined,
      'samples/文档/营业时间.md':
        '# 营业时间\n\n- 周一至周五：9:00 到 20:00\n- 周末：10:00 到 17:00\n',
      'samples/文档/送货说明.md': '# 送货说明\n\n满 200 元免运费，当天下午发货。\n',
      'samples/no line feed.txt': 'The last line ends without a line feed',
      'samples/prices.png': drawChart([128, 96, 58]),
    },
  },
  {
    message: 'Generate the lists',
    contents: {
      'samples/generated/list.csv': words(60_000),
      'samples/generated/list.min.js': `export default "${'tea,'.repeat(250_000)}";\n`,
    },
  },
  {
    message: 'Give each tea a file of its own',
    contents: Object.fromEntries(
      Array.from({ length: 300 }, (_, index) => [
        `samples/teas/tea-${String(index + 1).padStart(3, '0')}.js`,
        `export const tea = { id: ${index + 1}, price: ${58 + (index % 70)} };\n`,
      ]),
    ),
  },
];

/**
 * Just the keys are used, for the reset. A path added to `COMMITS` is thus covered without further
 * work.
 */
const ALL: FileContents = Object.assign({}, ...COMMITS.map(({ contents }) => contents));

const texts = {
  answer: {
    zh: '在 `samples` 里提交了各种改动：新增、删除、改名、图片、很长的文件和很多小文件。',
    en: 'I committed changes of every kind in `samples`: files added, deleted and renamed, a picture, very long files and many small ones.',
  },
};
