/*
 * Checks a change to what agents may do on this computer and asks where it allows more. The
 * present policy is read from the helper first, then the folders in the change are resolved, and
 * this resolved change is both what the dialog describes and what is returned. Turning execution
 * on has a dialog of its own. Other changes are compared by `policyWidening`, and no lines from it
 * means no question.
 */
import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import { isRecord } from '@qd/core/json.ts';
import type { TextPair } from '@qd/core/text.ts';
import { tr } from '../../i18n.ts';
import { displayPath } from '../display.ts';
import { tooBroad } from '../tooBroad.ts';
import { type ConsentContext, type Consents, joinLines } from './consent.ts';
import { enableExecDialog } from './enableExec.ts';
import { listOf, type Policy } from './policyTexts.ts';
import { policyWidening } from './policyWidening.ts';

const texts = {
  widen: { zh: '放宽这台电脑的执行授权？', en: 'Widen this computer’s permissions?' },
  lasting: {
    zh: '对之后所有在这台电脑上执行的任务长期有效（新建的执行连接立即生效），可在设置 · 机器里改回。',
    en: 'This applies to every future task that runs on this computer (new connections pick it up right away). You can change it back in Settings · Machines.',
  },
  widenAction: { zh: '放宽授权', en: 'Widen permissions' },
  noHome: {
    zh: '取不到主目录，请填写完整路径',
    en: 'Couldn’t find your home folder. Enter the full path.',
  },
  notFull: {
    zh: '请填写完整路径（以 / 或 ~/ 开头）：{path}',
    en: 'Enter a full path (starting with / or ~/): {path}',
  },
  noFolder: { zh: '找不到这个文件夹：{path}', en: 'Folder not found: {path}' },
  tooBroad: {
    zh: '这个目录范围太大（{path}）；要放开整台电脑，请把访问范围改成「整台电脑」',
    en: 'This folder is too broad ({path}). To allow your entire computer, set Access scope to “Entire computer”.',
  },
} satisfies Record<string, TextPair>;

/** What cloud agents may do on this computer: whatever becomes wider is asked about. */
export function policyConsents({ ask, helper, home }: ConsentContext): Consents {
  return {
    async 'local_exec.policy_set'(params) {
      // Without a readable policy `current` is null and the change is measured against nothing, so
      // more is asked about, not less.
      const answer = await helper('local_exec.policy', {}).catch(() => null);
      const current = isRecord(answer) ? answer : null;
      const change = Array.isArray(params.exec_roots)
        ? { ...params, exec_roots: await execRoots(params.exec_roots, current, home) }
        : params;

      // An unknown policy counts as turned off. Returning from this branch keeps wider settings in
      // the same change from bringing up a second dialog.
      if (change.exec_enabled === true && current?.exec_enabled !== true) {
        await ask(enableExecDialog(current, change, home));
        return change;
      }
      const lines = policyWidening(current, change);
      if (lines.length > 0) {
        await ask({
          message: tr(texts.widen),
          detail: joinLines(...lines, '', tr(texts.lasting)),
          action: tr(texts.widenAction),
          warning: true,
        });
      }
      return change;
    },
  };
}

/** The folders' real paths, each once. Those that the policy has already stay as they are. */
export async function execRoots(
  roots: readonly unknown[],
  current: Policy | null,
  home: string,
): Promise<string[]> {
  const known = new Set(listOf(current?.exec_roots));
  let realHome: string | undefined;
  const found = new Set<string>();
  for (const root of roots) {
    if (typeof root !== 'string') throw invalid('目录应为字符串');
    // Known folders skip the checks, so one that has since been deleted doesn't block a change to
    // something else.
    if (known.has(root)) {
      found.add(root);
      continue;
    }
    if (!home) throw new Error(tr(texts.noHome));
    // Resolved once, and not before a new folder needs it.
    realHome ??= await realpath(home).catch(() => home);
    // Two spellings of one new folder, such as ~/work and /Users/me/work, resolve to the same path
    // and end as one entry.
    found.add(await newRoot(root, home, realHome));
  }
  return [...found];
}

async function newRoot(root: string, home: string, realHome: string): Promise<string> {
  // The file system calls don't expand “~”, so it is done here. “~bob/x” isn't covered and is
  // refused as not being a full path.
  const isFromHome = root === '~' || root.startsWith('~/');
  if (!isFromHome && !path.isAbsolute(root)) throw invalid(texts.notFull, root);

  // Home loses its trailing slashes first: “/Users/me/” and “~/work” give “/Users/me” + “/work”.
  const full = isFromHome ? home.replace(/\/+$/, '') + root.slice(1) : root;
  const real = await realpath(full).catch(() => null);
  const isFolder = real !== null && (await stat(real).catch(() => null))?.isDirectory();
  if (!isFolder) throw invalid(texts.noFolder, full);
  // The real path is compared, so a link is judged by the folder it leads to.
  if (tooBroad(real, realHome)) throw invalid(texts.tooBroad, real);
  return real;
}

function invalid(problem: TextPair | string, path = ''): Error {
  const text =
    typeof problem === 'string' ? problem : tr(problem, { path: displayPath(path, 120) });
  return new Error(`INVALID_ARGUMENT: ${text}`);
}
