/*
 * Turns a run notice into the title, the detail line and the action that a card shows. Another
 * task on the computer has texts of its own; every other reason shares one title and a detail line
 * built from the cause, what was lost and a next step. The results stay pairs of both languages,
 * so choosing the language is left to whoever renders them.
 */
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { localRunCodeText } from '#app/localRunErrors.ts';
import type { RunNotice } from './runNotices.ts';

const texts = {
  approval: { zh: '审批结果', en: 'approval' },
  message: { zh: '消息', en: 'message' },
  anotherTitle: {
    zh: '这台电脑上已有别的本机任务在运行',
    en: 'Another local task is already running on this computer',
  },
  anotherMeta: {
    zh: '一台电脑同时只能在本机跑一个任务，刚发来的{thing}先暂存（最多 10 分钟）。先停止那个任务再发一条，或把这个对话移到云主机继续。',
    en: 'A computer can run only one local task at a time, so the {thing} you just sent is on hold (up to 10 minutes). Stop that task and send again, or continue this chat on a cloud server.',
  },
  nextHarness: {
    zh: '在「运行环境」里处理后再发一条，或把这个对话移到云主机继续。',
    en: 'Fix it in Runtimes and send again, or continue this chat on a cloud server.',
  },
  nextEntitlement: {
    zh: '可以把这个对话移到云主机继续。',
    en: 'You can continue this chat on a cloud server.',
  },
  nextRetry: {
    zh: '再发一条会重试，或把这个对话移到云主机继续。',
    en: 'Send again to retry, or continue this chat on a cloud server.',
  },
  failTitle: {
    zh: '本机任务没能自动恢复',
    en: 'Local task couldn’t resume automatically',
  },
  failMeta: {
    zh: '{why}，刚发来的{thing}没有交给本机。{next}',
    en: '{why}. The {thing} you just sent wasn’t delivered to this computer. {next}',
  },
  errorCode: { zh: '错误码 {code}', en: 'Error code {code}' },
} satisfies Record<string, TextPair>;

/** The user can do something about these in the settings. */
const HARNESS_CODES: ReadonlySet<string> = new Set([
  'HARNESS_NOT_INSTALLED',
  'HARNESS_OLD',
  'HARNESS_CHOICE_NEEDED',
]);

export interface RunNoticeView {
  title: TextPair;
  meta: TextPair;
  /** The page that helps. */
  action: 'runner' | 'none';
}

/** What went wrong, what became of the message, and what the user can do. Releases have no such page. */
export function describeRunNotice(
  { reason, what }: RunNotice,
  { hasRunnerPage }: { hasRunnerPage: boolean },
): RunNoticeView {
  const thing = texts[what];
  if (reason === 'another_local_run') {
    // The value filled in is itself a pair, so each language gets its own word: an approval
    // becomes 审批结果 in the Chinese sentence and "approval" in the English one.
    const meta = formatPair(texts.anotherMeta, { thing });
    return { title: texts.anotherTitle, meta, action: 'none' };
  }

  const isHarness = HARNESS_CODES.has(reason);
  let next: TextPair = texts.nextRetry;
  // This text sends the user to Runtimes, so it needs the page as well. Without it a harness
  // failure falls to the next branch, which offers only the cloud server.
  if (isHarness && hasRunnerPage) next = texts.nextHarness;
  else if (isHarness || reason === 'ENTITLEMENT_REQUIRED') next = texts.nextEntitlement;
  // A code without a text of its own is shown as it is: `UNKNOWN` gives "Error code UNKNOWN" as
  // the cause.
  const why = localRunCodeText(reason) ?? formatPair(texts.errorCode, { code: reason });
  return {
    title: texts.failTitle,
    meta: formatPair(texts.failMeta, { why, thing, next }),
    action: isHarness && hasRunnerPage ? 'runner' : 'none',
  };
}
