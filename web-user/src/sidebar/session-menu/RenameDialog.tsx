/*
 * Asks for a new chat title and saves it. The dialog holds the text and checks it; on submit it
 * closes first and then hands over to useRename, which calls the service, has the lists refreshed
 * and reports by toast. The request thus outlives the dialog, and a failure shows up in a toast
 * rather than beside the field.
 */
import type { Session } from '@qd/contracts/session.ts';
import { useId, useState, type FormEvent } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { createSessionActions } from '#app/session-actions/index.ts';
import {
  isValidTitle,
  MAX_TITLE_LENGTH,
  sidebarTexts,
  useSidebarSync,
  useChatTitle,
} from '#app/session-lists/index.ts';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { useShellActions, type RenameOptions } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, Field, Input, useToast } from '#kit/ui/index.ts';

export interface RenameDialogProps extends RenameOptions {
  session: Session;
  onClose: () => void;
}

export function RenameDialog({ session, isInView, onClose }: RenameDialogProps) {
  const t = useT();
  const formId = useId();
  const titleOf = useChatTitle();
  // Read once, when the dialog opens. A title that changes meanwhile, say by a sync, doesn't
  // overwrite what is being typed.
  const [text, setText] = useState(() => titleOf(session));
  const rename = useRename();

  function save(event: FormEvent): void {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // The same check that disables the Save button, repeated here because the form's submit event
    // is what starts the saving.
    if (!isValidTitle(text)) return;
    onClose();
    void rename(session, text, isInView);
  }

  return (
    <Dialog
      title={t(sidebarTexts.renameTitle)}
      variant="sheet"
      onClose={onClose}
      footer={
        <>
          <span className="sp" />
          <Button onClick={onClose}>{t(sidebarTexts.cancel)}</Button>
          <Button variant="primary" type="submit" form={formId} disabled={!isValidTitle(text)}>
            {t(sidebarTexts.save)}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={save}>
        <Field label={t(sidebarTexts.renameLabel)}>
          <Input
            autoComplete="off"
            maxLength={MAX_TITLE_LENGTH}
            value={text}
            onChange={(event) => setText(event.target.value)}
            onFocus={(event) => event.target.select()}
          />
        </Field>
      </form>
    </Dialog>
  );
}

/** Never rejects: a toast tells how it went. */
function useRename() {
  const t = useT();
  const { api, stores } = useAppServices();
  const sync = useSidebarSync();
  const toast = useToast();
  const { reloadSessions, bumpActionTick } = useShellActions();

  return async ({ session_id }: Session, title: string, isInView?: boolean): Promise<void> => {
    try {
      // Awaited before the rest, so a failed rename neither bumps the tick nor reloads the lists,
      // but goes straight to the error toast.
      await createSessionActions({ api, stores, sync }).rename(session_id, title);
      bumpActionTick();
      // Not awaited: the toast of success doesn't wait for the lists.
      void reloadSessions();
      // Where the title is in view, its change is notice enough. Failures are told in either case.
      if (!isInView) toast(t(rightPanelTexts.renamed));
    } catch (error) {
      toast(t(rightPanelTexts.renameFailed, { error: uiErrorText(error) }), { error: true });
    }
  };
}
