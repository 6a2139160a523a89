/*
 * Draws the row for the plan's own key, whose availability decides what is shown. An included key
 * gets a chip that loads the quota and speaks up only when managedQuotaText has something to say;
 * a key that needs the plan gets a hint instead. The controls that change models depend on the
 * key's contents, not on its availability.
 */
import type { ByokConfig } from '@qd/contracts/models.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { classNames, IconButton } from '#kit/ui/index.ts';
import { AssistantModel, type AssistantChanged } from '../assistant-model/index.ts';
import { ModelCount } from '../ModelCount.tsx';
import { modelsTexts } from '../modelsTexts.ts';
import { keyModels, managedKeyLabel, ProviderGlyph } from '../providers/index.ts';
import { SourceRow } from '../SourceRow.tsx';
import { managedQuotaText } from './managedQuota.ts';
import { platformTexts as texts } from './platformTexts.ts';

export interface ManagedRowProps {
  /** The key that belongs to the plan. */
  managedKey: ByokConfig;
  onEdit: () => void;
  onChanged: AssistantChanged;
}

/** The plan's own models, which new tasks use unless the user says otherwise. */
export function ManagedRow({ managedKey, onEdit, onChanged }: ManagedRowProps) {
  const t = useT();
  const { byok_id, availability, assistant_model } = managedKey;
  const name = managedKeyLabel(managedKey);
  const models = keyModels(managedKey);
  // Guards both the assistant model and the edit button. Changes are saved under the key's id, so
  // a key without one can be shown but not edited, and an empty model list leaves nothing to
  // choose from.
  const canChange = models.length > 0 && byok_id !== undefined;

  return (
    <SourceRow
      icon={<ProviderGlyph id="tolvenar" />}
      name={name}
      facts={
        <>
          <small>{t(texts.defaultAccount)}</small>
          {availability === 'included' && <small>{t(texts.included)}</small>}
          {availability === 'requires_plus' && <small>{t(texts.needsPlus)}</small>}
          {models.length > 0 && <ModelCount models={models} />}
          {availability === 'included' && <ManagedQuotaChip byokId={byok_id} />}
          {canChange && (
            <AssistantModel
              target={{ kind: 'byok', key: managedKey, current: assistant_model }}
              onChanged={onChanged}
            />
          )}
        </>
      }
    >
      {canChange && (
        <IconButton
          icon="edit"
          label={t(modelsTexts.editKey, { name })}
          data-tip={t(commonWords.edit)}
          onClick={onEdit}
        />
      )}
    </SourceRow>
  );
}

/** Says so when the plan's models are used up or can't be used yet. */
function ManagedQuotaChip({ byokId }: { byokId: string | undefined }) {
  const language = useLang();
  const { call } = useSettingsEnv();
  // The request is made only once the chip is mounted, so a key that isn't included never asks for
  // its quota. The error isn't read: a failed load is not reported in this row.
  const { data: quota } = useAsyncData(() => call('modelquota.GetManagedQuota', {}), []);
  // Undefined until the quota is there and empty when the key can be used; React draws nothing for
  // either. Only the "limited" state gets the warning colour, other reasons stay plain.
  const text = quota && managedQuotaText(quota, byokId, language);
  return (
    text && (
      <small className={classNames(quota.state === 'limited' && 'warn')} title={text}>
        {text}
      </small>
    )
  );
}
