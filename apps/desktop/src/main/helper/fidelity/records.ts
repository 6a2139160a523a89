/** What the screenshots show of this computer: the same in every run. */

export interface FidelityHarness {
  kind: string;
  version: string | null;
  /**
   * `none` goes with a null version, `old` with one below `minVersion`, such as 0.149.1 where
   * 0.154.0 is needed.
   */
  status: 'none' | 'old' | 'ok';
  hostable: true;
  /**
   * Null where no lowest version is given.
   */
  minVersion: string | null;
  installUrl: string;
}

/**
 * Adds what is the same for every agent, so the rows below give only what differs.
 */
function det(
  kind: string,
  version: string | null,
  status: FidelityHarness['status'],
  minVersion: string | null,
): FidelityHarness {
  // Names under `.invalid` are reserved and never resolve, so following it from a screenshot run
  // leads nowhere.
  const installUrl = 'https://install.invalid/';
  return { kind, version, status, hostable: true, minVersion, installUrl };
}

/** The agents that this computer has, by what the page's address asks for. */
export function fidelityDetect(mode: string | null) {
  // With no agent there is also no default to offer.
  if (mode === 'none') {
    const kinds = ['claude_code', 'codex', 'opencode', 'pi'];
    return { items: kinds.map((kind) => det(kind, null, 'none', null)), default: null };
  }
  // Any other mode, null included, gives the usual set. `old` changes only the `codex` row:
  // 0.149.1 in place of 0.164.0, against a minimum of 0.154.0.
  const isOld = mode === 'old';
  const items = [
    det('claude_code', '2.1.267', 'ok', '2.0.0'),
    det('codex', isOld ? '0.149.1' : '0.164.0', isOld ? 'old' : 'ok', '0.154.0'),
    det('opencode', '1.19.0', 'ok', null),
    det('pi', null, 'none', '1.0.0'),
  ];
  return { items, default: 'claude_code' };
}

/**
 * Shared by the session record and the prepare answer, so both show the same folder.
 */
const PROJECT_FOLDER = '~/Projects/tea-shop';

/** What a session has done here, and how its link stands. */
export function fidelityExecSession(
  session_id: string,
  { state, reason }: { state: string; reason: string | null } = {
    state: 'connected',
    reason: null,
  },
) {
  // Both requests ended well, so they share these fields and differ in exit code and duration. A
  // read runs no command and has a null exit code.
  const done = { status: 'ok', error_code: null, started_at: 0 };
  const read = { request_id: 'req_1', op: 'read', summary: 'src/orders/totals.ts' };
  const test = { request_id: 'req_2', op: 'exec', summary: 'npm test -- totals' };
  return {
    session_id,
    scope: 'project',
    state,
    reason,
    roots: [PROJECT_FOLDER],
    running: 0,
    background: 2,
    requests: [
      { ...read, ...done, exit_code: null, duration_ms: 18 },
      { ...test, ...done, exit_code: 0, duration_ms: 2400 },
    ],
  };
}

/**
 * Besides the session's id only `granted` varies; the caller works it out from the sessions that
 * were started.
 */
export function fidelityPrepare(session_id: string, granted: boolean) {
  return {
    session_id,
    project_id: null,
    standalone: false,
    roots: [PROJECT_FOLDER],
    machine_roots: ['~', '/'],
    granted_scope: null,
    granted,
    needs_folder: false,
    device_id: 'dev_mac',
    exec_here: true,
    sends_claude_md: true,
  };
}

interface ImportSeed {
  /**
   * Becomes the end of a session id in UUID form, padded with zeros to 12 digits.
   */
  id: string;
  /** A bare name, or an absolute folder. */
  project: string;
  title: string;
  /**
   * Counted back from the time of the request, so the list looks equally fresh on whatever day the
   * screenshots are taken.
   */
  ageMinutes: number;
  /**
   * Left out, the seed belongs to `claude_code`.
   */
  source?: 'codex';
}

/**
 * In minutes, the unit of `ageMinutes`.
 */
const HOUR = 60;

/**
 * Ordered from newest to oldest. `fidelityImportList` filters but doesn't sort, so a new entry has
 * to go where its age belongs. Four of the twelve are from `codex`, and a test counts both groups.
 */
const IMPORT_SEED: readonly ImportSeed[] = [
  { id: '101', project: 'tea-shop', title: '修复购物车的总价', ageMinutes: 20 },
  { id: '102', project: 'tea-shop', title: '给订单加上备注', ageMinutes: 55, source: 'codex' },
  { id: '103', project: 'trail-notes', title: '按日期整理照片', ageMinutes: 2 * HOUR },
  { id: '104', project: 'tea-shop', title: '升级支付接口', ageMinutes: 3 * HOUR },
  { id: '105', project: '/tmp/scratch', title: '试一下新的排序', ageMinutes: 5 * HOUR },
  {
    id: '106',
    project: 'trail-notes',
    title: '导出路线地图',
    ageMinutes: 7 * HOUR,
    source: 'codex',
  },
  { id: '107', project: 'trail-notes', title: '离线时也能搜索', ageMinutes: 11 * HOUR },
  { id: '108', project: 'tea-shop', title: '压缩商品图片', ageMinutes: 19 * HOUR },
  {
    id: '109',
    project: '/tmp/scratch',
    title: '读取表格里的地址',
    ageMinutes: 23 * HOUR,
    source: 'codex',
  },
  { id: '110', project: 'trail-notes', title: '补上缺少的测试', ageMinutes: 28 * HOUR },
  { id: '111', project: 'tea-shop', title: '整理发货邮件', ageMinutes: 36 * HOUR, source: 'codex' },
  { id: '112', project: 'tea-shop', title: '统一按钮的样式', ageMinutes: 48 * HOUR },
];

/** The sessions of another tool that could be imported. */
export function fidelityImportList(nowMs: number, source: 'claude_code' | 'codex') {
  const isCodex = source === 'codex';
  const sessions = IMPORT_SEED.filter((seed) => (seed.source ?? 'claude_code') === source).map(
    ({ id, project, title, ageMinutes }) => {
      // `tea-shop` becomes `/Users/fidelity/Projects/tea-shop`, while `/tmp/scratch` stays as it
      // is.
      const cwd = project.startsWith('/') ? project : `/Users/fidelity/Projects/${project}`;
      const sessionId = `00000000-0000-4000-8000-${id.padStart(12, '0')}`;
      // In whole seconds, not milliseconds: an age of 20 minutes takes 1200 off the current Unix
      // time.
      const modified_at = Math.floor((nowMs - ageMinutes * 60_000) / 1000);
      // The UTC day with slashes, such as `2026/03/02`. It is taken from the modification time, so
      // an older entry falls under an earlier day.
      const day = new Date(modified_at * 1000).toISOString().slice(0, 10).replaceAll('-', '/');
      // Either the day or the working folder with each character but letters and digits made a
      // dash: `/tmp/scratch` gives `-tmp-scratch`. The id below starts from the same value, so the
      // two agree.
      const project_dir = isCodex ? day : cwd.replaceAll(/[^a-z0-9]/gi, '-');
      return {
        id: isCodex ? `cx:${day}/rollout-${sessionId}` : `${project_dir}/${sessionId}`,
        source,
        project_dir,
        cwd,
        original_session_id: sessionId,
        title,
        modified_at,
        started_at: null,
        updated_at: null,
        message_count: 4,
        byte_size: 2048,
        too_large: false,
        model: null,
      };
    },
  );
  return {
    root: isCodex ? '/Users/fidelity/.codex/sessions' : '/Users/fidelity/.claude/projects',
    source,
    sessions,
    count: sessions.length,
    max_bytes: 50 * 1024 * 1024,
    internal_count: isCodex ? 1 : 2,
  };
}
