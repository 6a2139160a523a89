/*
 * Shows a dialog in which the user picks the models to offer, and hands the result to its caller.
 * The catalog is loaded through loadCatalog, put in order once, filtered by the query and passed
 * to the picker, while the selection is held here until it is saved. Saving and resetting share
 * one path, which blocks closing while it runs and shows the reason if it fails. The sheet never
 * closes itself after a save: the caller has to do that.
 */
import type { Model } from '@qd/contracts/models.ts';
import { BRAND } from '@qd/brand/brand.ts';
import { sameElements } from '@qd/core/deepEqual.ts';
import { useMemo, useState } from 'react';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Dialog, DialogActions, errorMessage, Status } from '#kit/ui/index.ts';
import {
  ConnectionSummary,
  ModelDualPicker,
  ModelsHead,
  ProviderField,
  SelectedCount,
} from '../key-sheet/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import {
  findModels,
  isRecommendedModel,
  platformModelOrder,
  togglePlatformModel,
} from './platformModels.ts';
import './platformSource.css';
import { platformTexts as texts } from './platformTexts.ts';

/** The most models that the list shows at once. */
const PLATFORM_LIST_MAX = 500;

/**
 * For display only: the scheme is dropped to keep the summary short.
 */
const GATEWAY_ADDRESS = BRAND.links.modelGateway.replace('https://', '');

/** What is sent: the user's models, or the wish to have the usual ones back. */
export type ModelsChange = { models: readonly string[] } | { reset_models: true };

export interface PlatformSheetProps {
  name: string;
  desc: string;
  /** The models that the pickers offer now. */
  offered: readonly string[];
  /**
   * Called when the sheet opens and again on retry. Callers may pass a new function on each
   * render, since the load doesn't depend on its identity.
   */
  loadCatalog: () => Promise<readonly Model[]>;
  /** Gives the usual models back. Missing while they are the ones offered. */
  resetLabel?: string;
  /** Stands above the models. */
  notice?: string;
  onClose: () => void;
  /** The sheet stays open, with the reason, when it fails. */
  onSave: (change: ModelsChange) => Promise<void>;
}

/** Chooses which models of the platform the pickers offer. */
export function PlatformSheet({
  name,
  desc,
  offered,
  loadCatalog,
  resetLabel,
  notice,
  onClose,
  onSave,
}: PlatformSheetProps) {
  const t = useT();
  // What the user started from, even if the sources are loaded again meanwhile.
  const [initial] = useState(offered);
  // Starts as the very list in `initial`, which later serves as the measure of whether there is
  // anything to save. Each toggle makes a new list, so `initial` is never altered.
  const [chosen, setChosen] = useState(initial);
  const [query, setQuery] = useState('');
  const [isSaving, setIsSaving] = useState(false);
  const [failure, setFailure] = useState('');
  const { data: catalog, error, loading, reload } = useAsyncData(loadCatalog, []);

  // The order is built from `initial` and not from `chosen`, so rows stay where they are while the
  // user ticks them. Until the catalog arrives all three are empty.
  const { names, byName, recommended } = useMemo(() => {
    const models = catalog ?? [];
    return {
      names: platformModelOrder(models, initial),
      byName: new Map(models.map((model) => [model.name, model])),
      recommended: new Set(models.filter(isRecommendedModel).map((model) => model.name)),
    };
  }, [catalog, initial]);
  // Only the rows follow the query. The picker's total is still taken from `names`, so it can tell
  // a search without matches from an empty catalog.
  const rows = useMemo(
    () => findModels(names, (model) => byName.get(model), query),
    [names, byName, query],
  );
  // A catalog that is already there outweighs a later error, and a retry in progress counts as
  // loading, so the error gives way to the loading text meanwhile.
  const hasFailed = !catalog && !loading;

  // Catches each rejection of onSave itself, which is why the buttons can call it with `void`. The
  // old failure is cleared first so that it doesn't stand beside a new attempt, and the busy state
  // ends on success and failure alike. The selection is left as it was, so the user can try again.
  async function save(change: ModelsChange): Promise<void> {
    setIsSaving(true);
    setFailure('');
    try {
      await onSave(change);
    } catch (reason) {
      setFailure(errorMessage(reason));
    } finally {
      setIsSaving(false);
    }
  }

  return (
    <Dialog
      title={t(modelsTexts.editKey, { name })}
      desc={desc}
      width={600}
      height={680}
      closable
      onClose={() => !isSaving && onClose()}
      footer={
        <>
          <SelectedCount count={chosen.length} />
          {resetLabel && (
            <>
              <span className="ps-dot">·</span>
              <Button
                variant="bare"
                className="link"
                disabled={isSaving}
                onClick={() => void save({ reset_models: true })}
              >
                {resetLabel}
              </Button>
            </>
          )}
          <DialogActions isBusy={isSaving} onCancel={onClose}>
            <Button
              variant="primary"
              busy={isSaving}
              disabled={chosen.length === 0 || sameElements(chosen, initial)}
              onClick={() => void save({ models: chosen })}
            >
              {t(commonWords.save)}
            </Button>
          </DialogActions>
        </>
      }
    >
      <ProviderField value="tolvenar" fixedReason={t(texts.providerFixed)} />
      <ConnectionSummary text={GATEWAY_ADDRESS}>
        <small>{t(texts.noKeyNeeded)}</small>
      </ConnectionSummary>
      {notice && <Banner>{notice}</Banner>}
      <ModelsHead title={t(texts.yourModels)}>
        {hasFailed ? (
          <small role="alert" className="is-err">
            {t(texts.catalogFailed)}
            {errorMessage(error)}{' '}
            <Button variant="bare" className="link" onClick={() => void reload()}>
              {t(commonWords.retry)}
            </Button>
          </small>
        ) : (
          <Status as="small">
            {catalog
              ? t(texts.catalogCount, { n: catalog.length, m: chosen.length })
              : t(texts.catalogLoading)}
          </Status>
        )}
      </ModelsHead>
      <ModelDualPicker
        rows={rows}
        total={names.length}
        recommended={recommended}
        selected={chosen}
        query={query}
        onQuery={setQuery}
        onToggle={(model) => {
          setFailure('');
          // Works from the held value, so quick clicks in a row don't overwrite each other. At the
          // limit of 200 the toggle returns the same list for a model not yet chosen, and React
          // sees no change.
          setChosen((held) => togglePlatformModel(held, model));
        }}
        emptyText={t(hasFailed ? texts.noCatalog : texts.noModels)}
        loading={!catalog && loading}
        max={PLATFORM_LIST_MAX}
        placeholder={t(texts.findModel)}
      />
      {failure && <Banner tone="danger">{failure}</Banner>}
    </Dialog>
  );
}
