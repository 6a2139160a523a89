import { isRecord } from '@qd/core/json.ts';

// The links of sessions whose tools work on this computer, as its program tells of them.

export interface ExecRequest {
  requestId: string;
  op: string;
  /** A command line or a path. */
  summary: string;
  status: string;
  /** Null while it runs, and where it isn't known. */
  durationMs: number | null;
  errorCode?: string;
}

const LINK_STATES = ['stopped', 'offline', 'connecting', 'connected'] as const;
export type LinkState = (typeof LINK_STATES)[number];

export interface LocalExecView {
  sessionId: string;
  scope: string;
  state: LinkState;
  reason: string | null;
  /** Processes. */
  running: number;
  background: number;
  /** The last ones, oldest first. */
  requests: readonly ExecRequest[];
}

const MAX_REQUESTS = 200;

/** Every link in an answer of `local_exec.status`. */
export function parseLocalExecStatus(answer: unknown): readonly LocalExecView[] {
  const sessions = isRecord(answer) ? answer.sessions : undefined;
  return Array.isArray(sessions) ? sessions.flatMap((entry) => parseSession(entry) ?? []) : [];
}

function parseSession(entry: unknown): LocalExecView | undefined {
  if (!isRecord(entry)) return undefined;
  const { session_id: sessionId, scope, state, reason, running, background, requests } = entry;
  if (typeof sessionId !== 'string' || !isLinkState(state)) return undefined;
  const parsed = Array.isArray(requests) ? requests.flatMap((r) => parseExecRequest(r) ?? []) : [];
  return {
    sessionId,
    scope: textOr(scope, ''),
    state,
    reason: textOr(reason, null),
    running: countOf(running),
    background: countOf(background),
    requests: parsed.slice(-MAX_REQUESTS),
  };
}

function parseExecRequest(entry: unknown): ExecRequest | undefined {
  if (!isRecord(entry)) return undefined;
  const { request_id: requestId, op, summary, status, duration_ms, error_code: errorCode } = entry;
  if (typeof requestId !== 'string' || typeof op !== 'string') return undefined;
  return {
    requestId,
    op,
    summary: textOr(summary, ''),
    status: textOr(status, 'running'),
    durationMs: isFiniteNumber(duration_ms) ? duration_ms : null,
    ...(typeof errorCode === 'string' && errorCode && { errorCode }),
  };
}

/** The links after a `local_exec.event`; the same list when it changes nothing. */
export function applyLocalExecEvent(
  views: readonly LocalExecView[],
  data: unknown,
): readonly LocalExecView[] {
  if (!isRecord(data) || typeof data.session_id !== 'string' || !data.session_id) return views;
  const { session_id: sessionId } = data;
  const index = views.findIndex((view) => view.sessionId === sessionId);
  const known = views[index];
  const next = viewAfter(known, sessionId, data);
  if (!next || next === known) return views;
  return known ? views.with(index, next) : [...views, next];
}

function viewAfter(
  view: LocalExecView | undefined,
  sessionId: string,
  { kind, state, reason, entry }: Record<string, unknown>,
): LocalExecView | undefined {
  if (kind === 'state' && isLinkState(state)) {
    const base = view ?? { sessionId, scope: '', running: 0, background: 0, requests: [] };
    return { ...base, state, reason: textOr(reason, null) };
  }
  const request = kind === 'request' ? parseExecRequest(entry) : undefined;
  if (!view || !request) return view;
  const index = view.requests.findLastIndex(({ requestId }) => requestId === request.requestId);
  const requests =
    index === -1
      ? [...view.requests, request].slice(-MAX_REQUESTS)
      : view.requests.with(index, request);
  return { ...view, requests };
}

/** Only the settings of this computer bring such a link back. */
export function isRefusedHere(reason: string | null | undefined): boolean {
  return reason === 'exec_disabled' || reason === 'outside_scope';
}

/** The user has disconnected that session, and only they bring it back, there. */
export function isEndedHere({ state, reason }: LocalExecView): boolean {
  return state === 'stopped' && reason === 'revoked';
}

/** What the links say of the machine as a whole: its best state. */
export function mergeLocalExecViews(views: readonly LocalExecView[]): LocalExecView | null {
  const [first, ...others] = views;
  if (!first) return null;
  const rank = ({ state }: LocalExecView) => LINK_STATES.indexOf(state);
  const best = others.reduce((a, b) => (rank(b) > rank(a) ? b : a), first);
  const isDisabled =
    best.state === 'stopped' && views.some(({ reason }) => reason === 'exec_disabled');
  return {
    sessionId: '',
    scope: others.every(({ scope }) => scope === first.scope) ? first.scope : '',
    state: best.state,
    reason: isDisabled ? 'exec_disabled' : best.reason,
    running: views.reduce((sum, { running }) => sum + running, 0),
    background: views.reduce((sum, { background }) => sum + background, 0),
    requests: views.flatMap(({ requests }) => requests).slice(-MAX_REQUESTS),
  };
}

/** Agents look for files with instructions that most projects don't have. That is nothing to tell. */
export function isInstructionFileMiss({ op, status, errorCode, summary }: ExecRequest): boolean {
  const isMiss = errorCode === undefined || errorCode === 'not_found';
  const name = summary.split(/[/\\]/).at(-1)?.toLowerCase() ?? '';
  return (
    op === 'read' &&
    status === 'failed' &&
    isMiss &&
    ['claude.md', 'claude.local.md', 'agents.md'].includes(name)
  );
}

function isLinkState(state: unknown): state is LinkState {
  return LINK_STATES.includes(state as LinkState);
}

function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

function countOf(value: unknown): number {
  return isFiniteNumber(value) && value >= 0 ? value : 0;
}

function textOr<Other>(value: unknown, other: Other): string | Other {
  return typeof value === 'string' ? value : other;
}
