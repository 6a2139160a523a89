import type { TextPair } from '@qd/core/text.ts';
import { tr } from '../i18n.ts';
import { confirm } from './confirm.ts';
import type { DialogParent } from './dialogs.ts';

const texts = {
  message: { zh: '还有内容没发完', en: 'Something is still being sent' },
  detail: { zh: '现在离开，没发完的内容会丢失。', en: 'It will be lost if you leave now.' },
  action: { zh: '离开', en: 'Leave' },
} satisfies Record<string, TextPair>;

/** Whether the page may go with what it alone has, such as large files of a task that is just beginning. */
export function confirmLoss(dialogParent: DialogParent): Promise<boolean> {
  const { message, detail, action } = texts;
  const dialog = { message: tr(message), detail: tr(detail), action: tr(action), warning: true };
  return confirm(dialogParent, dialog);
}
