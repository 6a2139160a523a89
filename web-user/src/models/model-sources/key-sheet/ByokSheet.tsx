import type { ByokConfig } from '@qd/contracts/models.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Dialog, DialogActions, Field, Input, SecretInput } from '#kit/ui/index.ts';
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
  const form = useKeyForm(editing, onSaved);
  const { models, selection, assistant, isSaving } = form;

  return (
    <Dialog
      title={t(editing ? modelsTexts.editKeyTitle : modelsTexts.addKey)}
      desc={t(modelsTexts.keySheetDesc)}
      width={600}
      height={680}
      closable
      onClose={() => !isSaving && onClose()}
      footer={
        <>
          <SelectedCount count={selection.chosen.length} />
          <DialogActions isBusy={isSaving} onCancel={onClose}>
            <Button
              variant="primary"
              busy={isSaving}
              disabled={!form.canSave}
              onClick={() => void form.save()}
            >
              {t(editing ? commonWords.save : commonWords.add)}
            </Button>
          </DialogActions>
        </>
      }
    >
      <ProviderField
        value={form.connection.provider}
        fixedReason={editing && t(modelsTexts.providerFixed)}
        onPick={form.pickProvider}
      />
      <ConnectionFields form={form} />
      <div className="ks-two">
        <Field label="API Key">
          <SecretInput
            ref={form.keyField}
            placeholder={
              editing ? t(modelsTexts.keepKey, { masked: editing.masked_key ?? '' }) : 'sk-…'
            }
            onChange={form.noticeKey}
          />
        </Field>
        <Field label={t(modelsTexts.keyName)}>
          <Input
            aria-label={t(commonWords.name)}
            maxLength={KEY_LABEL_MAX}
            placeholder={t(modelsTexts.keyNameHint)}
            value={form.label}
            onChange={({ target }) => form.setLabel(target.value)}
          />
        </Field>
      </div>
      <KeyModels form={form} />
      <AssistantRow
        options={assistant.options}
        value={assistant.value}
        defaultModel={assistant.defaultModel}
        placeholder={t(
          models.status === 'loading'
            ? modelsTexts.assistantPending
            : modelsTexts.assistantAfterKey,
        )}
        disabled={isSaving}
        onPick={assistant.pick}
      />
      {form.failure && (
        <div ref={scrollIntoView}>
          <Banner tone="danger">{form.failure}</Banner>
        </div>
      )}
    </Dialog>
  );
}

/** The end of the sheet may be out of view, and with it why nothing was saved. */
function scrollIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
