import type { TextPair } from '@qd/core/text.ts';
import { useId, useState, type FormEvent } from 'react';
import { accountTexts as texts } from '#account/accountTexts.ts';
import { cloudServerTexts } from '#account/cloudServerTexts.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Banner,
  Button,
  Dialog,
  DialogActions,
  errorMessage,
  Field,
  Icon,
  Input,
} from '#kit/ui/index.ts';

/** What the service wants to read before it deletes, in whichever language the user reads. */
const DELETE_DATA_CONFIRM = '删除我的工作台数据';

const ownTexts = {
  isDeleted: {
    zh: '数据已删除，只剩退出登录。',
    en: 'Your data is deleted. All that’s left is to sign out.',
  },
  signOut: { zh: '退出登录', en: 'Sign out' },
} satisfies Record<string, TextPair>;

export interface DeleteDataDialogProps {
  /** It is done already, and only the sign-out is left. */
  isDeleted: boolean;
  onDeleted: () => void;
  onClose: () => void;
}

/** Deletes all data of the workspace once the user has typed who they are, and signs them out. */
export function DeleteDataDialog({ isDeleted, onDeleted, onClose }: DeleteDataDialogProps) {
  const t = useT();
  const formId = useId();
  const { call, me, auth } = useSettingsEnv();
  const [text, setText] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<unknown>();
  const { user_id, email } = me.user;
  const wanted = email || user_id;
  const isTyped = text.trim() === wanted;

  async function leave(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (isBusy || !(isDeleted || isTyped)) return;
    setIsBusy(true);
    setError(undefined);
    try {
      if (!isDeleted) {
        await call('account.DeleteKelvaneData', { user_id, confirm: DELETE_DATA_CONFIRM });
        onDeleted();
      }
      await auth.signOut?.({ isAgreed: true });
      onClose();
    } catch (failure) {
      setError(failure);
      setIsBusy(false);
    }
  }

  return (
    <Dialog
      title={t(texts.delTitle)}
      onClose={() => {
        if (!isBusy) onClose();
      }}
      footer={
        <DialogActions isBusy={isBusy} onCancel={onClose}>
          <Button
            type="submit"
            form={formId}
            className="btn-danger-fill"
            busy={isBusy}
            disabled={!isDeleted && !isTyped}
          >
            {t(isDeleted ? ownTexts.signOut : texts.delSection)}
          </Button>
        </DialogActions>
      }
    >
      <form id={formId} className="sp-delete" onSubmit={(event) => void leave(event)}>
        {isDeleted ? (
          <p>{t(ownTexts.isDeleted)}</p>
        ) : (
          <>
            <p>
              <Icon name="warn" />
              {t(texts.delBody, { computer: t(cloudServerTexts.cloudServer) })}
            </p>
            <Field
              label={
                <>
                  {t(texts.delTypeBefore)}
                  <b>{wanted}</b>
                  {t(texts.delTypeAfter)}
                </>
              }
            >
              <Input
                autoComplete="off"
                spellCheck={false}
                placeholder={wanted}
                value={text}
                disabled={isBusy}
                onChange={({ target }) => setText(target.value)}
              />
            </Field>
          </>
        )}
        {error !== undefined && <Banner tone="danger">{errorMessage(error)}</Banner>}
      </form>
    </Dialog>
  );
}
