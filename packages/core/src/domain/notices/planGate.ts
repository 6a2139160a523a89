import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Language, TextPair } from '../../text.ts';
import type { MessagePayload, PlanGateRecord, StatusPayload } from '../events/sessionEvent.ts';

/**
 * The messages of a session that the service holds until the user has the paid plan. The latest
 * open one shows the upgrade card; the latest one released shows that it goes on.
 */
export interface PlanGateState {
  /** Client message id → seq of the held message. */
  msgs: Map<string, number>;
  /** Client message id → "open", "cleared" or another word of the service. */
  state: Map<string, string>;
  card: string | undefined;
  done: string | undefined;
}

export interface PlanGateStatus {
  state: string;
  card: boolean;
  done: boolean;
}

/** What the upgrade card begins with. */
const PLUS_LEAD_MSGS: readonly TextPair[] = [
  {
    zh: '这个任务需要在云主机上运行。升级到 Plus 后，我马上开始。',
    en: 'This task runs on a cloud server. Upgrade to Plus and I’ll get started right away.',
  },
  {
    zh: '收到！不过我得先有一台云主机才能动手，升级到 Plus 就能开始。',
    en: 'Got it! I just need a cloud server to work on this — upgrade to Plus and we’re off.',
  },
  {
    zh: '这件事我可以帮你做，只差一步：升级到 Plus。',
    en: 'I can take care of this — just one step first: upgrade to Plus.',
  },
  {
    zh: '想法很好。升级到 Plus 后，我会在你的云主机上把它做出来。',
    en: 'Great idea. Upgrade to Plus and I’ll build it on your own cloud server.',
  },
  {
    zh: '准备好了，就等你升级 Plus。开通后我接着处理这条任务。',
    en: 'Ready when you are — upgrade to Plus and I’ll pick this task up.',
  },
  {
    zh: '我需要一台云主机来跑这个任务。升级到 Plus，云主机和顶尖模型就都有了。',
    en: 'I need a cloud server to run this. Upgrade to Plus to get one, plus top models.',
  },
];

/** How fast the lead is typed, in characters per second. */
export const PLUS_LEAD_CPS: Readonly<Record<Language, number>> = { zh: 18, en: 45 };
/** The wait before the first character. */
export const PLUS_LEAD_DELAY_MS = 900;
/** The wait between the last character and the card. */
export const PLUS_CARD_DELAY_MS = 200;

const NO_SEQS: readonly number[] = [];

export function createPlanGateState(): PlanGateState {
  return { msgs: new Map(), state: new Map(), card: undefined, done: undefined };
}

function isPlanGateEvent({ type, payload }: PersistedEvent): boolean {
  if (type === 'message') {
    return (payload as MessagePayload | undefined)?.delivery_state === 'awaiting_plan';
  }
  return type === 'status' && (payload as StatusPayload | undefined)?.status === 'plan_gate';
}

/**
 * Takes in the next event of the session. Returns the seqs of the messages that now show something
 * else; one may appear twice.
 */
export function trackPlanGate(gate: PlanGateState, event: PersistedEvent): readonly number[] {
  if (!isPlanGateEvent(event)) return NO_SEQS;

  const { card, done } = gate;
  const changed =
    event.type === 'message'
      ? holdMessage(gate, event)
      : applyRecord(gate, (event.payload as StatusPayload).plan_gate);
  gate.card = latestOf(gate, openIds(gate));
  if (gate.card !== card) changed.push(card, gate.card);
  if (gate.done !== done) changed.push(done, gate.done);

  return changed.flatMap((id) => (id === undefined ? [] : (gate.msgs.get(id) ?? [])));
}

export function planGateStatus(
  gate: PlanGateState,
  clientMsgId: string,
): PlanGateStatus | undefined {
  const state = gate.state.get(clientMsgId);
  if (state === undefined) return undefined;
  return {
    state,
    card: state === 'open' && gate.card === clientMsgId,
    done: state === 'cleared' && gate.done === clientMsgId,
  };
}

/** One of the leads, always the same for the same text. */
export function pickPlusLead(text: string, language: Language = 'zh'): string {
  let hash = 0;
  for (let position = 0; position < text.length; position += 1) {
    hash = (Math.imul(hash, 31) + text.charCodeAt(position)) >>> 0;
  }
  return PLUS_LEAD_MSGS[hash % PLUS_LEAD_MSGS.length]?.[language] ?? '';
}

/** Like `applyRecord`, returns the ids of the messages whose state changed. */
function holdMessage(gate: PlanGateState, event: PersistedEvent): (string | undefined)[] {
  const message = event.payload as MessagePayload;
  const id = message.clientMsgId || event.clientMsgId;
  if (message.role !== 'user' || !id || gate.msgs.has(id)) return [];
  gate.msgs.set(id, event.seq);
  gate.state.set(id, 'open');
  return [];
}

function applyRecord(
  gate: PlanGateState,
  record: PlanGateRecord | undefined,
): (string | undefined)[] {
  const { state, clientMsgId, client_msg_ids: clientMsgIds, seq } = record ?? {};
  if (!state) return [];

  let ids = clientMsgId ? [clientMsgId] : [];
  if (state === 'open') {
    for (const id of ids) {
      if (!gate.msgs.has(id) && seq !== undefined) gate.msgs.set(id, seq);
    }
  } else if (clientMsgIds?.length) {
    ids = clientMsgIds;
  } else if (ids.length === 0) {
    ids = openIds(gate);
  }

  const changed = ids.filter((id) => gate.msgs.has(id) && gate.state.get(id) !== state);
  for (const id of changed) gate.state.set(id, state);
  if (state === 'cleared') gate.done = latestOf(gate, changed) ?? gate.done;
  return changed;
}

function openIds(gate: PlanGateState): string[] {
  return [...gate.msgs.keys()].filter((id) => gate.state.get(id) === 'open');
}

function latestOf(gate: PlanGateState, ids: string[]): string | undefined {
  let latest: string | undefined;
  let latestSeq = -1;
  for (const id of ids) {
    const seq = gate.msgs.get(id) ?? -1;
    if (seq > latestSeq) [latest, latestSeq] = [id, seq];
  }
  return latest;
}
