import { accountTexts as texts } from '#account/accountTexts.ts';
import { comingSoonText } from '#account/plus/index.ts';
import { NameDialog } from '#app/NameDialog.tsx';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';

const MAX_LENGTH = 64;

export interface EditNameDialogProps {
  current: string;
  onSaved: () => Promise<void>;
  onClose: () => void;
}

export function EditNameDialog({ current, onSaved, onClose }: EditNameDialogProps) {
  const t = useT();
  const { call } = useSettingsEnv();
  return (
    <NameDialog
      title={t(texts.editName)}
      name={current}
      maxLength={MAX_LENGTH}
      needsChange
      save={async (display_name) => {
        await call('account.UpdateProfile', { display_name });
        await onSaved();
      }}
      failureOf={(error) => {
        const { pending, text } = comingSoonText(error, t);
        return pending ? { hint: text } : { error: text };
      }}
      onClose={onClose}
    />
  );
}
