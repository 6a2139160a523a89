/*
 * Wraps the screens, turns the controller's notices into toasts and shows the restart dialog while
 * the snapshot's `prompt` is set. The dialog keeps no state: its buttons call the controller,
 * whose next snapshot closes it.
 */
import { useEffect, type ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions, Icon, useLatest, useToast } from '#kit/ui/index.ts';
import { useUpdateController } from './updateAccess.ts';
import type { UpdateController, UpdateSnapshot } from './updateController.ts';
import { updateSectionTexts as texts, updateTexts } from './updateTexts.ts';

/** Says what becomes of updates, and asks before the app restarts. */
export function UpdateNotices({ children }: { children: ReactNode }) {
  const updates = useUpdateController();
  const ctl = updates?.ctl;
  const toast = useLatest(useToast());
  // `onNotice` returns the removal, which the effect uses as its cleanup. The toast is read at the
  // moment of the notice, so a new one needs no new subscription.
  useEffect(() => ctl?.onNotice(({ msg, error }) => toast.current(msg, { error })), [ctl, toast]);
  return (
    <>
      {children}
      {updates?.snap.prompt && <RestartDialog {...updates} />}
    </>
  );
}

function RestartDialog({ ctl, snap }: { ctl: UpdateController; snap: UpdateSnapshot }) {
  const t = useT();
  const { status, ready = '', localBusy } = snap;
  // After a failed install the state is `error`, so the version comes from the last download.
  const version = status.state === 'downloaded' ? status.version : ready;
  return (
    <Dialog
      title={t(texts.promptTitle, { version })}
      titleBadge={<Icon name="upd" size={18} className="ud-mark" />}
      desc={t(localBusy ? texts.promptBusy : texts.promptText)}
      width={420}
      closable
      onClose={ctl.closePrompt}
      footer={
        <DialogActions cancelText={t(texts.later)} onCancel={ctl.closePrompt}>
          <Button variant="primary" onClick={() => void ctl.restart()}>
            {t(localBusy ? updateTexts.waiting : texts.restartNow)}
          </Button>
        </DialogActions>
      }
    />
  );
}
