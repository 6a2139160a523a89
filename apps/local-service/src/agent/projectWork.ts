/*
 * Plays an agent's turn as a stream of events, with real work on the project's files between them.
 * Each piece of work is announced, awaited and then reported under the same id, so the caller sees
 * it begin before it is done. What the search finds decides which file is read, what the note
 * lists and what the answer says. The replies outside that path touch no files.
 */
import { firstLine } from './firstLine.ts';
import type { Commit, SearchHit, WorkFiles } from './projectFiles.ts';
import { fileToRead, NOTES_FILE, searchProject, searchWords } from './projectSearch.ts';
import { say, status, think, type ScenarioEvent, type TextPair } from './scenario.ts';

/**
 * Limits only the printed list. Choosing the file and counting for the answer use all hits.
 */
const MAX_LISTED_HITS = 20;

/**
 * The agent's answer to any message: looks the matter up in the project, notes it down there,
 * commits the note, and reports what it really found and did.
 */
export async function* workOnProject(
  request: string,
  files: WorkFiles,
): AsyncGenerator<ScenarioEvent> {
  const topic = firstLine(request, 48);
  yield think(texts.plan(topic), 1_600);

  // searchProject derives its words from the request in the same way, so the pattern shown is what
  // is searched for. “fix the LoginForm crash” gives fix|LoginForm|crash, as “the” is a common
  // word.
  yield started('search', 'Grep', { pattern: searchWords(request).join('|') });
  const hits = await searchProject(request, files);
  yield finished('search', 'Grep', hits.slice(0, MAX_LISTED_HITS).map(hitLine).join('\n'));

  const file = await fileToRead(hits, files);
  const text = file && (await files.read(file));
  // Compares with undefined because an empty file is also a file that was read.
  if (text !== undefined) {
    yield started('read', 'Read', { file_path: file }, file);
    yield finished('read', 'Read', text);
  }

  // The note lists at most five places; without hits it is the heading alone.
  const places = hits.slice(0, 5).map((hit) => `- \`${hit.path}:${hit.line}\`\n`);
  const entry = `\n## ${topic}\n\n${places.join('')}`;
  yield started('note', 'Edit', { file_path: NOTES_FILE, new_string: entry }, NOTES_FILE);
  // Passes a function, so the entry is added to the notes as they stand. The default heading is
  // used only when there are none yet.
  await files.write(NOTES_FILE, (notes = '# Notes\n') => notes + entry);
  // Shown like a diff: the mark goes before every line, blank ones too, after the outer blank
  // lines are cut.
  yield finished('note', 'Edit', entry.trim().replaceAll(/^/gm, '+'));

  const message = `Note: ${topic}`;
  // Only for display; files.commit below does the work.
  const command = `git commit -m ${JSON.stringify(message)} ${NOTES_FILE}`;
  yield started('commit', 'Bash', { command });
  const result = await files.commit(NOTES_FILE, message);
  // A refusal comes back as a value, not an error. The tool call is then reported as failed, but
  // the turn still completes: the note stays written, and the step, answer and final status go
  // without commit details.
  const commit = 'refusal' in result ? undefined : result;
  yield 'refusal' in result
    ? finished('commit', 'Bash', result.refusal, 'failed')
    : finished('commit', 'Bash', `[${result.branch} ${result.shortSha}] ${message}`);
  yield {
    type: 'step',
    payload: {
      step_id: 'work',
      title: texts.step,
      status: 'completed',
      added: commit?.added,
      removed: commit?.removed,
    },
  };

  yield say(texts.answer({ topic, hits, file, lines: text?.split('\n').length ?? 0, commit }));
  // Comes last, after the answer, because it ends the turn.
  yield status({
    status: 'turn_completed',
    git_branch: commit?.branch,
    ...(file && { sources: [{ kind: 'file', url: file, title: file }] }),
  });
}

/** The answer in a chat outside any project. */
export function* talk(request: string): Generator<ScenarioEvent> {
  yield think(texts.talkPlan, 1_200);
  yield say(texts.talk(firstLine(request, 48)));
}

/** Ends a turn whose request the user turned down. */
export function* decline(): Generator<ScenarioEvent> {
  yield say(texts.declined);
}

/**
 * The step id is the one that the step event closes with at the end of the work, which ties the
 * tool calls to it.
 */
function started(id: string, tool: string, input: object, path?: string): ScenarioEvent {
  return {
    type: 'tool',
    payload: { tool_call_id: id, tool, phase: 'started', step_id: 'work', input, path },
  };
}

/**
 * Carries no input or step; the call id alone pairs it with its start, so both must use the same
 * one.
 */
function finished(
  id: string,
  tool: string,
  output: string,
  phase: 'finished' | 'failed' = 'finished',
): ScenarioEvent {
  return {
    type: 'tool',
    payload: { tool_call_id: id, tool, phase, output },
    afterMs: 400,
  };
}

function hitLine({ path, line, text }: SearchHit): string {
  return `${path}:${line}: ${text.trim()}`;
}

interface Report {
  topic: string;
  hits: readonly SearchHit[];
  file: string | undefined;
  /**
   * Is 0 when no text was read.
   */
  lines: number;
  /** Absent where the folder isn't under Git. */
  commit: Commit | undefined;
}

/**
 * Each text exists in both languages, and both are built from the same values. A fact added to one
 * has to be added to the other.
 */
const texts = {
  plan: (topic: string): TextPair => ({
    zh: `用户提到“${topic}”。先在项目里搜一下相关的代码，读最相关的文件，弄清楚现状再动手。`,
    en: `The request is about “${topic}”. I’ll search the project for it first and read the file that matters most, so that I know where things stand before I change anything.`,
  }),
  step: { zh: '查找并记录相关代码', en: 'Find and note the related code' },
  // Parts without data are left out instead of printed empty. With hits, the file is the one hit
  // most often, so the first sentence always has a name to show.
  answer: ({ topic, hits, file, lines, commit }: Report): TextPair => ({
    zh: [
      hits.length > 0
        ? `项目里有 ${hits.length} 处和“${topic}”有关，主要在 \`${file}\`：\n\n${hitTable(hits, '位置', '内容')}`
        : `项目里没有搜到和“${topic}”直接有关的代码。`,
      '这一轮做了这些：',
      [
        ...(file ? [`- 读了 \`${file}\`（${lines} 行）`] : []),
        `- 把需求${hits.length > 0 ? '和上面的位置' : ''}记进 \`${NOTES_FILE}\``,
        ...(commit ? [`- 提交到 \`${commit.branch}\` 分支：\`${commit.shortSha}\``] : []),
      ].join('\n'),
      '要我接着改代码的话，说一下期望的行为，最好带一个例子。',
    ].join('\n\n'),
    en: [
      hits.length > 0
        ? `The project has ${hits.length} ${hits.length === 1 ? 'line' : 'lines'} related to “${topic}”, most of them in \`${file}\`:\n\n${hitTable(hits, 'Place', 'Line')}`
        : `I found no code that mentions “${topic}”.`,
      'In this turn I',
      [
        ...(file ? [`- read \`${file}\` (${lines} lines)`] : []),
        `- noted the request${hits.length > 0 ? ' and these places' : ''} in \`${NOTES_FILE}\``,
        ...(commit
          ? [`- committed the note to \`${commit.branch}\` as \`${commit.shortSha}\``]
          : []),
      ].join('\n'),
      'If you want me to change the code next, tell me the behaviour you expect, ideally with an example.',
    ].join('\n\n'),
  }),
  declined: {
    zh: '好的，这一步不做，文件都没有改。想换个做法的话告诉我。',
    en: 'All right, I’ll leave that out. No files were changed. Tell me if you’d like it done another way.',
  },
  talkPlan: {
    zh: '这个对话不属于任何项目，没有文件可看，直接回答就好。',
    en: 'This chat belongs to no project, so there are no files to look at. I can answer right away.',
  },
  talk: (topic: string): TextPair => ({
    zh: `收到：“${topic}”。\n\n这个对话没有关联项目，所以我没有读写任何文件。把它移到一个项目里，或者在项目里新建任务，我就能查代码、改文件并提交。`,
    en: `Got it: “${topic}”.\n\nThis chat isn’t part of a project, so I read and changed no files. Move it into a project, or start a task there, and I can search the code, edit files and commit.`,
  }),
};

function hitTable(hits: readonly SearchHit[], place: string, content: string): string {
  // Shows five rows at most, while the sentence above the table gives the full count. The text is
  // cut to 80 characters before it is escaped, so the cut can't split an escape.
  const rows = hits.slice(0, 5).map(({ path, line, text }) => {
    return `| \`${path}:${line}\` | ${inlineCode(text.trim().slice(0, 80))} |`;
  });
  return [`| ${place} | ${content} |`, '| --- | --- |', ...rows].join('\n');
}

/** A table ends its cell at every bar, also inside code. */
function inlineCode(text: string): string {
  // Two backticks with blanks inside let the code itself contain a single backtick. A line such as
  // a|b is written with a backslash before the bar and stays in one cell.
  return `\`\` ${text.replaceAll('|', '\\|')} \`\``;
}
