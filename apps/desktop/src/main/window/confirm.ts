import type { DialogParent } from './dialogs.ts';
import { mainCommon, tr } from '../i18n.ts';

/** What the user is asked, in a box that no page can press. */
export interface ConsentDialog {
  message: string;
  detail: string;
  /** Of the button that agrees. */
  action: string;
  warning?: boolean;
}

/** True only when the user presses the action. */
export async function confirm(dialogParent: DialogParent, dialog: ConsentDialog): Promise<boolean> {
  const window = await dialogParent();
  if (!window) return false;
  const { message, detail, action, warning = false } = dialog;
  const pressed = await window.ask({
    kind: warning ? 'warning' : 'question',
    message,
    detail,
    buttons: [action, tr(mainCommon.cancel)],
    defaultButton: 1,
    cancelButton: 1,
  });
  return pressed === 0;
}
