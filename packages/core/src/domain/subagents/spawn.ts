import type { ToolPayload, TurnOutcome } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import { recordOf, textOrEmpty } from '../../json.ts';
import { lookUp } from '../../lookUp.ts';
import { cutText, type TextPair } from '../../text.ts';

export type StatusTone = 'run' | 'wait' | 'bad' | 'stop' | 'ok';

/** How a sub-session stands, in a word. */
export interface StatusChip {
  tone: StatusTone;
  text: string;
  msg: TextPair;
}

/** A sub-session that the agent started, as its card shows it. */
export interface SpawnToolView {
  key: string;
  sessionId?: string;
  title: string;
  /** Set when neither the agent nor the service gave a title. */
  titleMsg?: TextPair;
}

export type SpawnStatus = 'done' | 'stopped' | 'interrupted' | 'failed' | 'waiting';

/** What the service told a parent session about one of its sub-sessions. */
export interface SpawnNote {
  title?: string;
  status?: SpawnStatus;
  summary?: string;
}

export const statusChipTexts: Readonly<Record<StatusTone, TextPair>> = {
  run: { zh: '进行中', en: 'Running' },
  wait: { zh: '等你批准', en: 'Needs approval' },
  bad: { zh: '失败', en: 'Failed' },
  stop: { zh: '已停止', en: 'Stopped' },
  ok: { zh: '已完成', en: 'Done' },
};
/** How the last turn went. */
const OUTCOME_TONES: Readonly<Record<TurnOutcome, Extract<StatusTone, 'ok' | 'bad' | 'stop'>>> = {
  completed: 'ok',
  failed: 'bad',
  stopped: 'stop',
  interrupted: 'stop',
};
const SUB_SESSION_MSG: TextPair = { zh: '子会话', en: 'Sub-session' };

const SPAWN_TOOL = 'qd_sessions__session_spawn';
const SPAWN_TITLE_MAX = 40;
const SPAWN_SUMMARY_MAX = 40;
const SPAWN_NOTE_PREFIX = 'spawn-note:';

/** The service's own words, which stay Chinese in every language. */
const SPAWN_STATUS: Readonly<Record<string, SpawnStatus | undefined>> = {
  本轮已完成: 'done',
  本轮已停止: 'stopped',
  本轮已中断: 'interrupted',
  本轮运行失败: 'failed',
  '在等你处理（需要用户在子会话里答复）': 'waiting',
  状态有变化: undefined,
};
const SPAWN_NOTE = new RegExp(
  `^\\s*〔子会话「(?<title>.*)」(?<word>${Object.keys(SPAWN_STATUS).join('|')})〕(?<body>.*)$`,
  's',
);
const SESSION_ID_TAIL = /\n（session_id:[^）]*）\s*$/;
const LAST_REPLY = '最后回复：';
const CUT_MARKER = /…（已截断，可用 qd_sessions read 看全文）\s*$/;

/** Nothing for a session that is unknown or deleted. */
export function sessionStatusChip(
  session: Pick<Session, 'state' | 'last_turn_outcome'> | undefined,
): StatusChip | undefined {
  if (session === undefined || session.state === 'deleted') return undefined;
  const tone = statusTone(session);
  const msg = statusChipTexts[tone];
  return { tone, text: msg.zh, msg };
}

/** Whether a tool call starts a sub-session. The tool may have a prefix, such as that of its server. */
export function isSpawnTool({ tool = '' }: Partial<ToolPayload>): boolean {
  return tool === 'session_spawn' || tool === SPAWN_TOOL || tool.endsWith(`__${SPAWN_TOOL}`);
}

export function spawnToolView(
  tool: Pick<ToolPayload, 'tool_call_id' | 'input' | 'output'>,
): SpawnToolView {
  const input = recordOf(tool.input);
  const output = recordOf(tool.output);
  const view: SpawnToolView = { key: tool.tool_call_id, title: SUB_SESSION_MSG.zh };

  const sessionId = textOrEmpty(output.session_id).trim();
  if (sessionId !== '') view.sessionId = sessionId;

  const title =
    textOrEmpty(output.title).trim() ||
    textOrEmpty(input.title).trim() ||
    cutText(textOrEmpty(input.prompt).trim(), SPAWN_TITLE_MAX);
  if (title === '') view.titleMsg = SUB_SESSION_MSG;
  else view.title = title;
  return view;
}

/** Whether a user message is the service's note about a sub-session. */
export function isSpawnNoteId(clientMsgId: string | undefined): boolean {
  return clientMsgId?.startsWith(SPAWN_NOTE_PREFIX) ?? false;
}

/** Reads the service's note. A text of another form gives an empty record. */
export function parseSpawnNote(text: string, clientMsgId: string | undefined): SpawnNote {
  const { title = '', word, body = '' } = SPAWN_NOTE.exec(text)?.groups ?? {};
  const note: SpawnNote = {};

  const ownTitle = title.trim();
  if (ownTitle !== '' && ownTitle !== nameInId(clientMsgId)) note.title = ownTitle;

  const status = lookUp(SPAWN_STATUS, word);
  if (status !== undefined) note.status = status;

  const message = body.replace(SESSION_ID_TAIL, '');
  if (message.startsWith(LAST_REPLY)) {
    const summary = spawnSummaryLine(message.slice(LAST_REPLY.length).replace(CUT_MARKER, ''));
    if (summary !== undefined) note.summary = summary;
  }
  return note;
}

/** The first sentence of a reply, without its Markdown marks. */
export function spawnSummaryLine(reply: string): string | undefined {
  for (const line of reply.split('\n')) {
    const text = line.replace(/^\s*(?:#{1,6}\s+|[-*+]\s+|\d+[.)]\s+|>\s*)/, '').trim();
    const plain = text.replace(/\*\*|__|`/g, '').trim();
    // A rule of three marks would leave one behind, so it is looked for before they go too.
    if (plain === '' || isRule(text) || isRule(plain)) continue;

    const sentence = /^.+?(?=[。！？!?；;])/s.exec(plain)?.[0] ?? plain.replace(/[。.]+$/, '');
    const summary = sentence.trim();
    if (summary === '') return undefined;
    if (summary.length <= SPAWN_SUMMARY_MAX) return summary;
    return `${cutText(summary, SPAWN_SUMMARY_MAX)}…`;
  }
  return undefined;
}

function statusTone({
  state,
  last_turn_outcome: outcome,
}: Pick<Session, 'state' | 'last_turn_outcome'>): StatusTone {
  if (state === 'queued' || state === 'starting' || state === 'running') return 'run';
  if (state === 'waiting') return 'wait';
  return lookUp(OUTCOME_TONES, outcome) ?? 'ok';
}

/** A note's id holds the sub-session's own id, which stands in for a missing title. */
function nameInId(clientMsgId: string | undefined): string | undefined {
  if (clientMsgId === undefined || !isSpawnNoteId(clientMsgId)) return undefined;
  return clientMsgId.slice(SPAWN_NOTE_PREFIX.length).replace(/:[^:]*$/, '');
}

function isRule(text: string): boolean {
  return /^[-*_=]{3,}$/.test(text);
}
