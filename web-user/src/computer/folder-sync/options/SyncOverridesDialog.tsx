/*
 * Lists projects and chats in a dialog where each can get a mode of its own, and where all
 * overrides can be set back to 'inherit'. The overrides and the default come in as props; search
 * text, filter and folds are kept here. useOverrideTargets supplies the names, ownModesOf indexes
 * the overrides, and groupOverrides filters both into the groups that OverrideRows draws. A save
 * writes to the server and then has the parent read again through onChanged, so changes reach the
 * list as new props.
 */
import type { SyncMode, SyncOverride, SyncSettings, SyncTarget } from '@qd/contracts/sync.ts';
import { useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Banner,
  Button,
  Dialog,
  errorMessage,
  InfoTip,
  LoadingRow,
  SearchInput,
  SegmentedControl,
} from '#kit/ui/index.ts';
import { groupOverrides, ownModesOf } from './overrideGroups.ts';
import { OverrideRows } from './OverrideRows.tsx';
import { overrideTexts as texts } from './overrideTexts.ts';
import { SyncModeSelect } from './SyncModeSelect.tsx';
import './syncOptions.css';
import { useOverrideTargets } from './useOverrideTargets.ts';

export interface SyncOverridesDialogProps {
  overrides: readonly SyncOverride[];
  /** For all that has no mode of its own. */
  customDefault: SyncMode;
  onDefault: (mode: SyncMode) => void;
  /**
   * The parent's state for saving the default, apart from isSaving, which covers the rows and the
   * reset button.
   */
  isDefaultBusy: boolean;
  /** Reads the overrides again. */
  onChanged: () => Promise<void>;
  onClose: () => void;
}

/** Gives projects and chats a mode of their own. */
export function SyncOverridesDialog(props: SyncOverridesDialogProps) {
  const { overrides, customDefault, onDefault, isDefaultBusy, onChanged, onClose } = props;
  const t = useT();
  const { platform, api } = useAppServices();
  const { me } = useSettingsEnv();
  const targets = useOverrideTargets(me.workspace.workspace_id, overrides);
  // Empty lists stand in until the real ones arrive, so that the grouping can run on each render.
  // isLoading hides its result meanwhile.
  const { projects = [], chats = [] } = targets;
  const [query, setQuery] = useState('');
  const [show, setShow] = useState<'all' | 'only'>('all');
  // Holds only projects that were folded or unfolded by hand; groupOverrides decides for the
  // others. Each change makes a new Map, as React wouldn't redraw for the same one.
  const [folds, setFolds] = useState<ReadonlyMap<string, boolean>>(new Map());
  const [isSaving, setIsSaving] = useState(false);
  const [saveError, setSaveError] = useState<unknown>();

  // Kept between renders, so typing in the search doesn't index the overrides again.
  const ownModes = useMemo(() => ownModesOf(overrides), [overrides]);
  const onlyOwn = show === 'only';
  const groups = groupOverrides(
    { projects, chats, ownModes, customDefault },
    { query, onlyOwn, folds },
  );
  const error = saveError ?? targets.error;
  // Chats are always waited for, projects only as long as there is no error. If the projects
  // failed but the chats are there, the list shows below the banner with all chats in the group
  // without a project.
  const isLoading = !targets.chats || (!targets.projects && targets.error === undefined);

  // Writes one mode to any number of targets: a row passes one, the reset button all overrides
  // with 'inherit'. A failed write is kept in saveError and not thrown, since the rows drop the
  // promise.
  async function save(mode: SyncSettings['mode'], ...saved: SyncTarget[]): Promise<void> {
    setIsSaving(true);
    setSaveError(undefined);
    try {
      // One after another, so the first failure leaves the remaining targets unwritten.
      for (const target of saved) await api.call('sync.PutSyncSettings', { mode, ...target });
    } catch (failure) {
      setSaveError(failure);
    }
    // Some may have been saved before one failed.
    platform.sync?.refresh();
    // Awaited while isSaving is still set, so the rows stay disabled until the overrides have been
    // read again.
    await onChanged();
    setIsSaving(false);
  }

  return (
    <Dialog
      title={t(texts.title)}
      desc={t(texts.desc)}
      wide
      height={628}
      className="so-dialog"
      onClose={onClose}
      footer={
        <>
          <Button
            variant="ghost"
            disabled={isSaving || overrides.length === 0}
            onClick={() => save('inherit', ...overrides.map(targetOf))}
          >
            {t(texts.resetAll)}
          </Button>
          <span className="sp" />
          <Button variant="primary" onClick={onClose}>
            {t(commonWords.done)}
          </Button>
        </>
      }
    >
      <div className="so-bar">
        <span className="so-title">
          {t(commonWords.default)}
          <InfoTip label={t(texts.aboutDefault)}>{t(texts.aboutDefaultBody)}</InfoTip>
        </span>
        <SyncModeSelect
          label={t(texts.customDefault)}
          value={customDefault}
          modes={['auto', 'manual']}
          busy={isDefaultBusy}
          onChange={onDefault}
        />
      </div>
      <div className="so-bar">
        <SearchInput
          framed
          label={t(texts.search)}
          value={query}
          onChange={({ target }) => setQuery(target.value)}
        />
        <SegmentedControl
          label={t(texts.filter)}
          value={show}
          onChange={setShow}
          options={[
            { value: 'all', label: t(commonWords.all) },
            { value: 'only', label: t(texts.own, { n: overrides.length }) },
          ]}
        />
      </div>
      {error !== undefined && (
        <Banner tone="danger">{t(texts.failed, { error: errorMessage(error) })}</Banner>
      )}
      <div className="so-list">
        {isLoading && <LoadingRow label={t(commonWords.loading)} />}
        {!isLoading && groups.length === 0 && (
          <p className="so-none">{t(onlyOwn ? texts.noneOwn : texts.noMatch)}</p>
        )}
        {!isLoading &&
          groups.map((group) => (
            <OverrideRows
              key={group.project?.id ?? ''}
              group={group}
              ownModes={ownModes}
              customDefault={customDefault}
              isDisabled={isSaving}
              onFold={(id, isOpen) => setFolds((known) => new Map(known).set(id, isOpen))}
              onSave={save}
            />
          ))}
      </div>
    </Dialog>
  );
}

/**
 * Turns an override back into the target it was saved for: scope project with scope_id shop gives
 * project_id shop. Any other scope is taken as a session.
 */
function targetOf({ scope, scope_id }: SyncOverride): SyncTarget {
  return scope === 'project' ? { project_id: scope_id } : { session_id: scope_id };
}
