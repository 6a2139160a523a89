/*
 * Connects the form state of a key to the model picker. The sheet supplies the lists, the loading
 * status and the selection; modelRows turns them into rows, and an action in the picker makes a
 * new selection through modelSelection.ts and passes it to changeSelection. A refused addition
 * comes back inside that selection and is shown as the picker's error. ListingStatus reports above
 * the picker how loading went.
 */
import { useMemo } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Status } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import { ModelDualPicker } from './ModelDualPicker.tsx';
import {
  addTypedModel,
  KEY_MODELS_MAX,
  MODEL_NAME_MAX,
  modelRows,
  searchModels,
  toggleModel,
} from './modelSelection.ts';
import { ModelsHead } from './SheetParts.tsx';
import type { KeyForm } from './useKeyForm.ts';

/** The most models that the list shows at once. */
const MODEL_LIST_ROWS_MAX = 500;

/** What a key may be used with, and how finding that out stands. */
export function KeyModels({ sheet }: { sheet: KeyForm }) {
  const t = useT();
  const { values, models, selection, changeSelection, initialModels: initial } = sheet;
  const { listed, recommended, status } = models;
  // Kept between renders so that the rows get the same Set until the recommendations change, and
  // can look up a model without scanning the list.
  const recommendedSet = useMemo(() => new Set(recommended), [recommended]);
  const { rows, addable } = useMemo(
    () => modelRows({ selection, listed, recommended, initial }),
    [selection, listed, recommended, initial],
  );

  // The picker shows this when it has no rows, isn't loading and the search is blank. A failed
  // listing comes first, since the hints about provider and key would mislead then.
  function emptyText(): string {
    if (status === 'failed') return t(modelsTexts.noneFound);
    return t(values.provider ? modelsTexts.modelsAfterKey : modelsTexts.providerFirst);
  }

  function refusalText(): string | undefined {
    switch (selection.refusal) {
      case 'tooMany':
        return t(modelsTexts.tooManyModels, { n: KEY_MODELS_MAX });
      case 'tooLong':
        return t(modelsTexts.modelNameTooLong, { n: MODEL_NAME_MAX });
      case undefined:
        return undefined;
      // Compiles only while each refusal has a case above, so a new reason can't go without a
      // text.
      default:
        return selection.refusal satisfies never;
    }
  }

  return (
    <>
      <ModelsHead title={t(modelsTexts.models)}>
        <ListingStatus sheet={sheet} />
      </ModelsHead>
      <ModelDualPicker
        rows={rows}
        total={listed.length}
        recommended={recommendedSet}
        selected={selection.chosen}
        query={selection.query}
        onQuery={(query) => changeSelection(searchModels(selection, query))}
        onToggle={(model) => changeSelection(toggleModel(selection, model))}
        onAddTyped={() => changeSelection(addTypedModel(selection, listed))}
        addable={addable}
        addError={refusalText()}
        emptyText={emptyText()}
        loading={status === 'loading'}
        max={MODEL_LIST_ROWS_MAX}
      />
    </>
  );
}

/**
 * `count` is what the user has chosen, not what was found: 40 listed and 3 ticked give n = 40 and
 * m = 3.
 */
function ListingStatus({ sheet: { models, selection, retry } }: { sheet: KeyForm }) {
  const t = useT();
  const count = selection.chosen.length;
  switch (models.status) {
    case 'loading':
      return (
        <Status as="small" isLoading>
          {t(modelsTexts.loadingModels)}
        </Status>
      );
    // The message loses one closing full stop, Western or Chinese, because more text follows it
    // directly: `Timeout.` is shown as `Timeout`.
    case 'failed':
      return (
        <small role="alert" className="is-err">
          {t(modelsTexts.modelsFailed)}
          {models.message.replace(/[.。]$/, '')}
          {t(modelsTexts.typeInstead)}{' '}
          <Button variant="bare" className="link" onClick={retry}>
            {t(commonWords.retry)}
          </Button>
        </small>
      );
    case 'ok':
      return (
        <Status as="small">
          {t(modelsTexts.foundModels, { n: models.listed.length, m: count })}
        </Status>
      );
    // With nothing chosen this gives `false`, which React draws as nothing.
    case 'idle':
      return count > 0 && <small>{t(modelsTexts.selectedModels, { n: count })}</small>;
    default:
      return models satisfies never;
  }
}
