import type { SendSideChatMessageRequest } from '@qd/contracts/sideChat.ts';
import type { SessionLog } from '../sessionLog.ts';
import { languageOf } from './chooseScenario.ts';
import { firstLine } from './firstLine.ts';
import { lastUserMessage } from './history.ts';
import type { ProjectFiles, SearchHit } from './projectFiles.ts';
import { fileToRead, searchProject, searchWords } from './projectSearch.ts';
import type { TextPair } from './scenario.ts';

/** What happens in the course of an answer. A text is sent in pieces. */
export type AnswerPart =
  | { kind: 'tool'; tool_name: string; tool_summary: string; tool_denied?: boolean }
  /** A text that is lost never reaches the client. */
  | { kind: 'text'; text: string; isLost?: boolean }
  | { kind: 'pause'; ms: number }
  | { kind: 'failed'; error_code: string };

export interface SideQuestion extends Pick<SendSideChatMessageRequest, 'text' | 'history'> {
  /** From 1; higher when the user asks for another answer. */
  attempt: number;
  /** Of the session that the chat stands beside. */
  log: SessionLog;
  /** Without a project there is nothing to read. */
  files: ProjectFiles | undefined;
}

/**
 * Answers from the project's files and from what the session is at; changes neither. These words
 * in the question bring about what is rare:
 *
 *   #denied     asks for a tool that a side chat may not use
 *   #fail CODE  fails with this error code; the next attempt works
 *   #gap        loses the middle of the answer on its way
 *   #slow       takes its time
 */
export async function* answerAside(question: SideQuestion): AsyncGenerator<AnswerPart> {
  const { text, attempt, log, files } = question;
  const language = languageOf({ text });
  const say = (pair: TextPair) => ({ kind: 'text', text: pair[language] }) as const;

  if (/#slow\b/.test(text)) yield { kind: 'pause', ms: 15_000 };
  if (/#denied\b/.test(text)) {
    yield { kind: 'tool', tool_name: 'Bash', tool_summary: 'npm test', tool_denied: true };
    return yield say(texts.denied);
  }
  const failure = /#fail\b\s*(\w*)/.exec(text);
  if (failure && attempt === 1) {
    yield say(texts.begun);
    return yield { kind: 'failed', error_code: failure[1] || 'internal' };
  }
  if (/#gap\b/.test(text)) {
    yield say(texts.begun);
    yield { ...say(texts.middle), isLost: true };
  }

  if (files) {
    const topic = topicOf(question);
    const hits = await searchProject(topic, files);
    yield { kind: 'tool', tool_name: 'Grep', tool_summary: searchWords(topic).join(', ') };
    const file = await fileToRead(hits, files);
    if (file) yield { kind: 'tool', tool_name: 'Read', tool_summary: file };
    yield say(hits.length > 0 ? texts.found(hits) : texts.nothingFound(file));
  } else {
    yield say(texts.noFiles);
  }
  const request = lastUserMessage(log.events)?.text;
  if (request) yield say(texts.task(log.session.state, firstLine(request, 48)));
}

/** "And why?" is about the question before it. */
function topicOf({ text, history = [] }: SideQuestion): string {
  const asked = history.filter(({ role }) => role === 'user').map((entry) => entry.text);
  return [...asked, text].findLast((candidate) => searchWords(candidate).length > 0) ?? text;
}

const MAX_LISTED_HITS = 5;

const texts = {
  denied: {
    zh: '我想跑一遍测试，但侧聊只能读文件。可以请主任务来跑。',
    en: 'I wanted to run the tests, but a side chat may only read. The task itself can run them.',
  },
  begun: { zh: '我先看一下代码。', en: 'Let me look at the code. ' },
  middle: { zh: '涉及的文件不多。', en: 'Only a few files matter here. ' },
  found: (hits: readonly SearchHit[]): TextPair => {
    const lines = hits
      .slice(0, MAX_LISTED_HITS)
      .map(({ path, line, text }) => `${path}:${line}  ${text.trim().slice(0, 80)}`)
      .join('\n');
    return {
      zh: `项目里有 ${hits.length} 处相关：\n\n${lines}`,
      en: `${hits.length === 1 ? 'One line of the project is' : `${hits.length} lines of the project are`} about this:\n\n${lines}`,
    };
  },
  nothingFound: (file: string | undefined): TextPair => ({
    zh: `项目里没有搜到相关的代码。${file ? `可以先看看 ${file}。` : ''}`,
    en: `I found no code about this.${file ? ` ${file} is a good place to start.` : ''}`,
  }),
  noFiles: {
    zh: '这个对话没有关联项目，我看不到文件，只能聊一聊。',
    en: 'This chat isn’t part of a project, so I see no files. We can talk it through.',
  },
  task: (state: string, request: string): TextPair => {
    switch (state) {
      case 'queued':
      case 'starting':
      case 'running':
        return {
          zh: `\n\n主任务还在处理“${request}”。`,
          en: `\n\nThe task is still working on “${request}”.`,
        };
      case 'waiting':
        return {
          zh: `\n\n主任务在等你答复，才能继续“${request}”。`,
          en: `\n\nThe task waits for your answer to go on with “${request}”.`,
        };
      default:
        return {
          zh: `\n\n主任务上一次的要求是“${request}”。`,
          en: `\n\nThe task’s last request was “${request}”.`,
        };
    }
  },
};
