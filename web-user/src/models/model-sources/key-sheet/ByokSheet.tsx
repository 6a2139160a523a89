import type { ByokConfig } from '@qd/contracts/models.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  errorMessage,
  Banner,
  Button,
  Dialog,
  DialogActions,
  Field,
  Input,
  SecretInput,
} from '#kit/ui/index.ts';
import { AssistantRow } from '../assistant-model/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import { ConnectionFields } from './ConnectionFields.tsx';
import { KeyModels } from './KeyModels.tsx';
import { KEY_LABEL_MAX } from './keyRequests.ts';
import { ProviderField } from './ProviderField.tsx';
import { SelectedCount } from './SheetParts.tsx';
import { useKeyForm } from './useKeyForm.ts';

export interface ByokSheetProps {
  /** The stored key to change; without it a new one is added. */
  editing?: ByokConfig;
  onClose: () => void;
  /** The sheet stays busy until its owner no longer draws it. */
  onSaved: (key: ByokConfig) => void;
}

/** Adds a key of the user's own, or changes one. */
export function ByokSheet({ editing, onClose, onSaved }: ByokSheetProps) {
  const t = useT();
  const sheet = useKeyForm(editing, onSaved);
  const { form, values, change, models, selection, assistant } = sheet;

  return (
    <Dialog
      title={t(editing ? modelsTexts.editKeyTitle : modelsTexts.addKey)}
      desc={t(modelsTexts.keySheetDesc)}
      width={600}
      height={680}
      closable
      form={form}
      onClose={onClose}
      footer={
        <>
          <SelectedCount count={selection.chosen.length} />
          <DialogActions onCancel={onClose}>
            <Button
              variant="primary"
              busy={form.isSaving}
              disabled={!sheet.canSave}
              onClick={() => void sheet.save()}
            >
              {t(editing ? commonWords.save : commonWords.add)}
            </Button>
          </DialogActions>
        </>
      }
    >
      <ProviderField
        value={values.provider}
        fixedReason={editing && t(modelsTexts.providerFixed)}
        onPick={sheet.pickProvider}
      />
      <ConnectionFields sheet={sheet} />
      <div className="ks-two">
        <Field label="API Key">
          <SecretInput
            initialText={values.apiKey}
            placeholder={
              editing ? t(modelsTexts.keepKey, { masked: editing.masked_key ?? '' }) : 'sk-…'
            }
            onChange={({ target }) => sheet.typeKey(target.value)}
          />
        </Field>
        <Field label={t(modelsTexts.keyName)}>
          <Input
            aria-label={t(commonWords.name)}
            maxLength={KEY_LABEL_MAX}
            placeholder={t(modelsTexts.keyNameHint)}
            value={values.label}
            onChange={({ target }) => change({ label: target.value })}
          />
        </Field>
      </div>
      <KeyModels sheet={sheet} />
      <AssistantRow
        options={assistant.options}
        value={assistant.value}
        defaultModel={assistant.defaultModel}
        placeholder={t(
          models.status === 'loading'
            ? modelsTexts.assistantPending
            : modelsTexts.assistantAfterKey,
        )}
        disabled={form.isSaving}
        onPick={(assistantModel) => change({ assistantModel })}
      />
      {form.error !== undefined && (
        <div ref={scrollIntoView}>
          <Banner tone="danger">{errorMessage(form.error)}</Banner>
        </div>
      )}
    </Dialog>
  );
}

/** The end of the sheet may be out of view, and with it why nothing was saved. */
function scrollIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
