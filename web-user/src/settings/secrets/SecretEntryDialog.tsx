import type { SecretMeta } from '@qd/contracts/secret.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import { formatPair } from '@qd/core/text.ts';
import { useId, useRef, useState, type FormEvent } from 'react';
import {
  isSecret,
  listSecrets,
  secretKindTexts,
  tooCommonNote,
  type SecretScope,
} from '#app/secrets/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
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
  type SecretField,
} from '#kit/ui/index.ts';
import { saveSecret } from './saveSecret.ts';
import { secretsTexts as texts } from './secretsTexts.ts';

/** Leaves room for an error of two lines below the fields. */
const HEIGHT_PX = 412;

export interface SecretEntryDialogProps {
  scope: SecretScope;
  /** The value to change. Without it one is added. */
  edit?: SecretMeta;
  /** `isGone`: the old value went before a new one could be saved. */
  onClose: (isGone: boolean) => void;
  onDone: (name: string) => void;
}

/** Writes one value. It stands in its field alone, and leaves it by one request. */
export function SecretEntryDialog({ scope, edit, onClose, onDone }: SecretEntryDialogProps) {
  const t = useT();
  const formId = useId();
  const { call } = useSettingsEnv();
  const field = useRef<SecretField>(null);
  const [existing, setExisting] = useState(edit);
  const [typedName, setTypedName] = useState(edit?.name ?? '');
  const [kind, setKind] = useState(edit && isSecret(edit) ? 'secret' : 'variable');
  const [hasValue, setHasValue] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<unknown>();
  const name = typedName.trim();
  /** Found free. What stands there later is this dialog's own, whose answer got lost. */
  const freeName = useRef<string>(undefined);

  /** A new value must not replace another one, which may have come from another window. */
  async function checkIsFree(): Promise<void> {
    if (edit || freeName.current === name) return;
    const taken = await listSecrets(call, scope);
    if (taken.some((one) => one.name === name)) {
      throw new ZhEnError(formatPair(texts.exists, { name }));
    }
    freeName.current = name;
  }

  async function save(event: FormEvent): Promise<void> {
    event.preventDefault();
    const value = field.current?.read();
    if (isSaving || !name || !value) return;
    setIsSaving(true);
    setError(undefined);
    try {
      const sensitive = kind === 'secret';
      const onDeleted = () => setExisting(undefined);
      await checkIsFree();
      await saveSecret(call, { scope, name, value, sensitive, existing, onDeleted });
      field.current?.take();
      onDone(name);
    } catch (failure) {
      setError(failure);
      setIsSaving(false);
    }
  }

  const close = () => {
    if (!isSaving) onClose(existing !== edit);
  };
  return (
    <Dialog
      title={t(edit ? commonWords.edit : commonWords.add)}
      desc={t(texts.entryDesc)}
      height={HEIGHT_PX}
      closable
      onClose={close}
      footer={
        <DialogActions isBusy={isSaving} onCancel={close}>
          <Button
            type="submit"
            form={formId}
            variant="primary"
            busy={isSaving}
            disabled={!name || !hasValue}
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
            value={typedName}
            onChange={({ currentTarget, nativeEvent }) => {
              // Another text in the field would end the composing of an input method.
              if (!(nativeEvent as InputEvent).isComposing) writeAsName(currentTarget);
              setTypedName(currentTarget.value);
            }}
            onCompositionEnd={({ currentTarget }) => {
              writeAsName(currentTarget);
              setTypedName(currentTarget.value);
            }}
          />
        </Field>
        <Field label={t(texts.value)}>
          <SecretInput
            ref={field}
            plain={kind === 'variable'}
            noteOn={kind === 'secret' ? tooCommonNote : undefined}
            placeholder={edit && t(texts.newValue)}
            onChange={({ target }) => setHasValue(target.value !== '')}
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
            onChange={setKind}
          />
        </div>
        <ErrorBanner error={error} />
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
