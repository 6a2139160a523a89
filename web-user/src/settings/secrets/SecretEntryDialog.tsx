import type { SecretMeta } from '@qd/contracts/secret.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import { formatPair } from '@qd/core/text.ts';
import { useId, useState, type FormEvent } from 'react';
import {
  isSecret,
  listSecrets,
  secretKindTexts,
  tooCommonNote,
  type SecretScope,
} from '#app/secrets/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useForm } from '#app/typed/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  Dialog,
  DialogActions,
  ErrorBanner,
  Field,
  Input,
  NO_AUTOFILL_PROPS,
  SecretInput,
  SegmentedControl,
} from '#kit/ui/index.ts';
import { saveSecret } from './saveSecret.ts';
import { secretsTexts as texts } from './secretsTexts.ts';

/** Leaves room for an error of two lines below the fields. */
const HEIGHT_PX = 412;

export interface SecretEntryDialogProps {
  scope: SecretScope;
  /** The value to change. Without it one is added. */
  edit?: SecretMeta;
  onClose: () => void;
  /** What is stored may have changed all the same. */
  onFailed: () => void;
  onDone: (name: string) => void;
}

const EMPTY = {
  name: '',
  value: '',
  kind: 'variable' as 'variable' | 'secret',
  /** This name was found free. What stands there later is the form's own, whose answer got lost. */
  freeName: '',
};

/** Writes one value, which leaves the page by one request alone. */
export function SecretEntryDialog(props: SecretEntryDialogProps) {
  const { scope, edit, onClose, onFailed, onDone } = props;
  const t = useT();
  const formId = useId();
  const { call } = useSettingsEnv();
  const form = useForm<typeof EMPTY>(
    `secret:${scope.scope_id}`,
    edit ? { ...EMPTY, name: edit.name, kind: isSecret(edit) ? 'secret' : 'variable' } : EMPTY,
    { isEdit: edit !== undefined, secrets: ['value'] },
  );
  const [existing, setExisting] = useState(edit);
  const { value, kind, freeName } = form.values;
  const name = form.values.name.trim();

  /** A new value must not replace another one, which may have come from another window. */
  async function checkIsFree(): Promise<void> {
    if (edit || freeName === name) return;
    const taken = await listSecrets(call, scope);
    if (taken.some((one) => one.name === name)) {
      throw new ZhEnError(formatPair(texts.exists, { name }));
    }
    form.change({ freeName: name });
  }

  async function save(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (!name || !value) return;
    const isSaved = await form.save(async () => {
      const sensitive = kind === 'secret';
      const onDeleted = () => setExisting(undefined);
      await checkIsFree();
      await saveSecret(call, { scope, name, value, sensitive, existing, onDeleted });
    });
    if (!isSaved) return onFailed();
    form.change({ freeName: '' });
    onDone(name);
  }

  return (
    <Dialog
      title={t(edit ? commonWords.edit : commonWords.add)}
      desc={t(texts.entryDesc)}
      height={HEIGHT_PX}
      closable
      form={form}
      onClose={onClose}
      footer={
        <DialogActions onCancel={onClose}>
          <Button
            type="submit"
            form={formId}
            variant="primary"
            busy={form.isSaving}
            disabled={!name || !value}
          >
            {t(commonWords.save)}
          </Button>
        </DialogActions>
      }
    >
      <form id={formId} className="sv-form" onSubmit={(event) => void save(event)}>
        <Field label={t(commonWords.name)}>
          <Input
            mono
            {...NO_AUTOFILL_PROPS}
            placeholder="API_BASE_URL"
            readOnly={edit !== undefined}
            value={form.values.name}
            onChange={({ currentTarget, nativeEvent }) => {
              // Another text in the field would end the composing of an input method.
              if (!(nativeEvent as InputEvent).isComposing) writeAsName(currentTarget);
              form.change({ name: currentTarget.value });
            }}
            onCompositionEnd={({ currentTarget }) => {
              writeAsName(currentTarget);
              form.change({ name: currentTarget.value });
            }}
          />
        </Field>
        <Field label={t(texts.value)}>
          <SecretInput
            initialText={value}
            plain={kind === 'variable'}
            noteOn={kind === 'secret' ? tooCommonNote : undefined}
            placeholder={edit && t(texts.newValue)}
            onChange={({ target }) => form.change({ value: target.value })}
          />
        </Field>
        <div className="qd-fld">
          <span className="qd-fld__label">{t(commonWords.type)}</span>
          <SegmentedControl
            className="sv-kind"
            label={t(commonWords.type)}
            value={kind}
            options={[
              { value: 'variable', label: t(secretKindTexts.variable) },
              { value: 'secret', label: t(secretKindTexts.secret) },
            ]}
            onChange={(chosen) => form.change({ kind: chosen })}
          />
        </div>
        <ErrorBanner error={form.error} />
      </form>
    </Dialog>
  );
}

/** Turns what was typed into capital letters without blanks, and keeps the caret where it is. */
function writeAsName(input: HTMLInputElement): void {
  const toName = (text: string) => text.toUpperCase().replace(/\s+/g, '_');
  const name = toName(input.value);
  if (name === input.value) return;
  const caret = toName(input.value.slice(0, input.selectionStart ?? undefined)).length;
  input.value = name;
  input.setSelectionRange(caret, caret);
}
