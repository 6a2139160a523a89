import type { TextPair } from '@qd/core/text.ts';

export const conversationTexts = {
  refreshFailed: { zh: '会话信息刷新失败：{err}', en: 'Couldn’t refresh the session: {err}' },
  controlChanged: {
    zh: '会话控制权已变化（可能在另一端运行），已刷新会话状态',
    en: 'Control of this session changed (it may be running somewhere else). The session was refreshed',
  },
  answerTimeout: { zh: '答复超时', en: 'The answer timed out' },
  answerStale: {
    zh: '该待答项已过期或已被他处处理',
    en: 'This request expired or was handled elsewhere',
  },
  stopTurnFailed: { zh: '停止本轮失败：{err}', en: 'Couldn’t stop this turn: {err}' },
  stopTurnTimeout: {
    zh: '停止本轮超时，请稍后再试；修改内容已保留。',
    en: 'Stopping timed out. Try again — your edit is kept.',
  },
  stopFailed: { zh: '停止失败：{err}', en: 'Couldn’t stop: {err}' },
} satisfies Record<string, TextPair>;

/** Why the service refused the answers to a card's questions, by its reason code. */
export const ANSWER_ERRORS: Readonly<Record<string, TextPair>> = {
  unknown_question: {
    zh: '有题目已不在这张卡里（可能已在别处答过），请刷新后再答',
    en: 'Some questions are no longer on this card (they may have been answered elsewhere). Refresh and answer again.',
  },
  too_many_answers: {
    zh: '单选题只能选一项，请改一下再发送',
    en: 'Single-choice questions take one answer. Fix it and send again.',
  },
  not_an_option: {
    zh: '有题目只能从给出的选项里选，不能自己填写',
    en: 'Some questions only accept the given options, not your own answer.',
  },
};
