import type { ByokConfig } from '@qd/contracts/models.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { EditIcon, IconButton, TrashIcon } from '#kit/ui/index.ts';
import { AssistantModel, type AssistantChanged } from './assistant-model/index.ts';
import { ModelCount } from './ModelCount.tsx';
import { modelsTexts as texts } from './modelsTexts.ts';
import { byokKeyLabel, keyModels, providerByBaseUrl, ProviderGlyph } from './providers/index.ts';
import { SourceRow } from './SourceRow.tsx';

export interface KeyRowProps {
  byok: ByokConfig;
  isRemoving: boolean;
  onEdit: () => void;
  onRemove: () => void;
  onChanged: AssistantChanged;
}

/** A key of the user's own. */
export function KeyRow({ byok, isRemoving, onEdit, onRemove, onChanged }: KeyRowProps) {
  const t = useT();
  const { byok_id, masked_key, base_url = '', base_url_private, assistant_model } = byok;
  const name = byokKeyLabel(byok, t);
  const models = keyModels(byok);

  return (
    <SourceRow
      icon={<ProviderGlyph id={providerByBaseUrl(base_url)?.id} />}
      name={name}
      facts={
        <>
          {masked_key && <small className="mono">{masked_key}</small>}
          {models.length > 0 ? (
            <ModelCount models={models} />
          ) : (
            <small>{t(texts.noModelsSelected)}</small>
          )}
          {byok_id && (
            <AssistantModel
              target={{ kind: 'byok', key: byok, current: assistant_model }}
              onChanged={onChanged}
            />
          )}
        </>
      }
      sub={base_url_private && t(texts.privateAddress)}
    >
      {/* Keys of older services can't be told apart, so nothing of them can be changed. */}
      {byok_id && (
        <>
          <IconButton
            icon={<EditIcon />}
            label={t(texts.editKey, { name })}
            data-tip={t(commonWords.edit)}
            onClick={onEdit}
          />
          <IconButton
            icon={<TrashIcon />}
            danger
            label={t(texts.deleteKey, { name })}
            data-tip={t(commonWords.delete)}
            disabled={isRemoving}
            onClick={onRemove}
          />
        </>
      )}
    </SourceRow>
  );
}
