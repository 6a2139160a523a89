/*
 * Asks before a session runs on this computer, and checks the messages that go to it. A start and
 * a move to here each build a dialog from the session's title, agent, folder and permission mode.
 * Messages get no dialog of their own, but lose their empty fields and are refused when they name
 * a file that wasn't granted. `failed` and `local_run.start` share `agreedStarts`: a start that
 * failed for want of a folder is noted there, and the next start of that session uses the note
 * instead of asking again.
 */
import path from 'node:path';
import { isRecord } from '@qd/core/json.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { lacksFolder } from '@qd/core/platform/folderRefusal.ts';
import type { TextPair } from '@qd/core/text.ts';
import { tr } from '../../i18n.ts';
import type { HelperConfirm, HelperParams } from '../../localServices.ts';
import { isRecent } from '../../recent.ts';
import { displayText } from '../display.ts';
import { HARNESS_LABEL, PERMISSION_LABEL } from '../labels.ts';
import {
  type ConsentContext,
  type Consents,
  type ConsentSession,
  joinLines,
  projectName,
} from './consent.ts';

/**
 * Ten minutes, counted from the failure, which leaves time to choose a folder.
 */
const START_RETRY_MS = 600_000;

const texts = {
  untitledChat: { zh: '未命名对话', en: 'Untitled chat' },
  starter: { zh: '智能体', en: 'The agent' },
  mover: { zh: '智能体', en: 'the agent' },
  byChat: { zh: '按对话设置', en: 'per chat setting' },
  ownFolder: { zh: '这个对话自己的临时目录', en: 'this chat’s own temporary folder' },
  projectFolder: {
    zh: '项目「{name}」在这台电脑上授权的文件夹',
    en: 'the folder you allowed for project “{name}” on this computer',
  },
  start: { zh: '在这台电脑上运行「{title}」？', en: 'Run “{title}” on this computer?' },
  startDetail: {
    zh: '{agent} 会在这台电脑上执行命令，读写{where}。',
    en: '{agent} will run commands on this computer and read and write {where}.',
  },
  startAction: { zh: '在本机运行', en: 'Run locally' },
  move: {
    zh: '把「{title}」移到这台电脑上继续？',
    en: 'Move “{title}” to this computer and continue?',
  },
  moveDetail: {
    zh: '之后 {agent} 在这台电脑上执行命令，读写{where}。',
    en: 'From then on, {agent} runs commands on this computer and reads and writes {where}.',
  },
  moveAction: { zh: '移到本机', en: 'Move to this computer' },
  permissions: { zh: '本机权限：{mode}。', en: 'Local permissions: {mode}.' },
  foreignAttachment: {
    zh: '附件不在已授权的文件夹内',
    en: 'This attachment is outside the folders you allowed.',
  },
} satisfies Record<string, TextPair>;

/** Sessions that run on this computer: their start, their messages, and the move to here. */
export function runConsents(context: ConsentContext): {
  consents: Consents;
  failed: HelperConfirm['failed'];
} {
  const { getSession, ask } = context;
  /** Starts that the user has agreed to and that failed for want of a folder, by session. */
  const agreedStarts = new Map<string, { harness: string; at: number }>();

  // Removes the note whether or not it fits, so it replaces one dialog at most. The harness has to
  // be the same, because the agent named in the dialog depends on it.
  function takeAgreedStart(sessionId: string, harness: string | undefined): boolean {
    const agreed = agreedStarts.get(sessionId);
    agreedStarts.delete(sessionId);
    return agreed?.harness === harness && isRecent(agreed?.at, START_RETRY_MS);
  }

  async function detailOf(
    session: ConsentSession,
    { text, agent, mode }: { text: TextPair; agent: string; mode: unknown },
  ): Promise<string> {
    // `standalone` goes before a project id: such a session is described with its own temporary
    // folder, and no project name is looked up.
    const where =
      session.standalone || !session.project_id
        ? tr(texts.ownFolder)
        : tr(texts.projectFolder, { name: await projectName(context, session.project_id) });
    // A mode that isn't in the table reads “per chat setting”.
    const permission = lookUp<TextPair>(PERMISSION_LABEL, mode) ?? texts.byChat;
    return joinLines(tr(text, { agent, where }), tr(texts.permissions, { mode: tr(permission) }));
  }

  return {
    consents: {
      async 'local_run.start'(params) {
        const id = String(params.session_id);
        const session = await getSession(id);
        // A harness in the request goes before the session's. `failed` chooses in the same order,
        // so that the note and the new start compare the same value.
        const harness = (params.harness as string | undefined) ?? session.harness;
        if (!takeAgreedStart(id, harness)) {
          const mode = session.local_permission_mode;
          const agent = lookUp(HARNESS_LABEL, harness) ?? tr(texts.starter);
          await ask({
            message: tr(texts.start, { title: titleOf(session) }),
            detail: await detailOf(session, { text: texts.startDetail, agent, mode }),
            action: tr(texts.startAction),
            warning: mode === 'full',
          });
        }
        // The message is checked even when a note made the dialog unnecessary, and the cleaned
        // copy replaces the sent one.
        if (params.initial_message === undefined) return params;
        return {
          ...params,
          initial_message: await cleanMessage(context, params, 'initial_message'),
        };
      },

      'local_run.send': async (params) => ({
        ...params,
        message: await cleanMessage(context, params, 'message'),
      }),

      async 'handoff.start'(params) {
        if (params.to_side !== 'local') return params;
        const session = await getSession(String(params.session_id));
        // A mode in the request goes before the session's, so a move with `full` is described as
        // such and gets the warning style even if the session is set to less.
        const mode = params.local_permission_mode ?? session.local_permission_mode;
        const agent = lookUp(HARNESS_LABEL, session.harness) ?? tr(texts.mover);
        await ask({
          message: tr(texts.move, { title: titleOf(session) }),
          detail: await detailOf(session, { text: texts.moveDetail, agent, mode }),
          action: tr(texts.moveAction),
          warning: mode === 'full',
        });
        return params;
      },
    },

    /** The page then has the user choose the folder, and starts the same again. */
    async failed(method, params, error) {
      const id = params?.session_id;
      if (method !== 'local_run.start' || typeof id !== 'string') return;
      // A code that is a string decides; otherwise the message is examined.
      const { code, message } = isRecord(error) ? error : {};
      if (!lacksFolder(String(typeof code === 'string' ? code : message))) return;

      // If the session can't be read, a harness in the request is still enough. With neither,
      // nothing is noted and the next start asks again.
      const session = await getSession(id).catch(() => undefined);
      const harness = (params?.harness as string | undefined) ?? session?.harness;
      if (harness) agreedStarts.set(id, { harness, at: Date.now() });
    },
  };
}

function titleOf({ title }: ConsentSession): string {
  return displayText(title, tr(texts.untitledChat));
}

/** The message without empty fields. Fails when it names a file that the user never showed. */
async function cleanMessage(
  { granted }: Pick<ConsentContext, 'granted'>,
  params: HelperParams,
  field: string,
): Promise<HelperParams> {
  const message = params[field];
  if (!isRecord(message)) throw new Error('message 应为对象');
  // The message carries a session id of its own, and the two must agree so that it belongs to the
  // session the request names.
  if (message.session_id !== params.session_id) {
    throw new Error('消息的 session_id 与请求不一致');
  }
  const clean = withoutEmpty(message);
  if (!Array.isArray(clean.attachments)) return clean;

  // A relative path is refused without a lookup, as what it points to would depend on the working
  // directory.
  const isGranted = async (file: unknown): Promise<boolean> =>
    typeof file === 'string' && path.isAbsolute(file) && (await granted(file)) !== null;
  // Entries that aren't records are dropped. The cleaned list is both what is checked and what is
  // returned, so the two can't differ.
  const attachments = clean.attachments.filter(isRecord).map(withoutEmpty);
  await Promise.all(
    attachments.map(async ({ kind, ref, derived_from: source }) => {
      // An attachment can name a file in two places. A `local_file` needs its `ref` granted, and
      // an absolute path in `derived_from` needs a grant whatever the kind. With `ref` granted but
      // `derived_from` set to an ungranted /tmp/a.png, the whole message is refused.
      const isFromFile = typeof source === 'string' && path.isAbsolute(source);
      const mayGo =
        (kind !== 'local_file' || (await isGranted(ref))) &&
        (!isFromFile || (await isGranted(source)));
      if (!mayGo) throw new Error(tr(texts.foreignAttachment));
    }),
  );
  return { ...clean, attachments };
}

/**
 * Drops null and undefined but keeps empty text, 0 and false. It works on the top level alone,
 * which is why attachments go through it separately.
 */
function withoutEmpty(record: HelperParams): HelperParams {
  const filled = Object.entries(record).filter(([, value]) => (value ?? null) !== null);
  return Object.fromEntries(filled);
}
