import type { TextPair } from '../../text.ts';

/** Stands in a forked session between what was copied and what is new. */
export const FORK_DIVIDER_MSG: TextPair = { zh: '以下为新对话', en: 'New chat starts here' };
export const FORK_DIVIDER_SUB_MSG: TextPair = {
  zh: '只复制了对话，文件保持项目当前状态。',
  en: 'Only the chat was copied. Files stay as they are in the project.',
};
