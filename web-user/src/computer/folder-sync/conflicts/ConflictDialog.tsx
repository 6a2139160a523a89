/*
 * Shows a project's sync conflicts in a dialog and sends the user's choices to the port when they
 * apply them. `useConflicts` supplies the conflicts and their diffs, while the dialog itself holds
 * the choices by conflict id. Nothing is sent while the user is choosing; applying resolves the
 * conflicts one after the other. If that stops halfway, those already resolved leave the list and
 * the dialog stays open for the rest.
 */
import type { ConflictChoice, SyncConflict } from '@qd/core/platform/sync.ts';
import { useId, useState } from 'react';
import { parseHelperError } from '#app/helperErrors.ts';
import { useT } from '#kit/text/useT.ts';
import {
  AnyText,
  Banner,
  Button,
  Dialog,
  DialogActions,
  Icon,
  SegmentedControl,
  Spinner,
  Status,
} from '#kit/ui/index.ts';
import { ConflictDiffView, type DiffState } from './ConflictDiffView.tsx';
import './conflicts.css';
import { CONFLICT_CHOICES, conflictErrorText, conflictTexts as texts } from './conflictTexts.ts';
import { useConflicts, type ConflictPort } from './useConflicts.ts';

export interface ConflictDialogProps {
  port: ConflictPort;
  syncFolderId: string;
  projectName: string;
  /** The folder isn't synced until its conflicts are resolved. */
  isPaused: boolean;
  /**
   * True once applying has gone through the whole list, false when the user leaves before that.
   */
  onClose: (areAllResolved: boolean) => void;
}

/** Lets the user choose, for each file that has changed here and in the cloud, what to keep. */
export function ConflictDialog(props: ConflictDialogProps) {
  const { port, syncFolderId, projectName: name, isPaused, onClose } = props;
  const t = useT();
  const mergeNoteId = useId();
  const { conflicts, error: loadError, diffs, remove } = useConflicts(port, syncFolderId);
  // Holds the raw clicks. Read them through `choiceOf`, because a diff that arrives later can make
  // an earlier choice invalid.
  const [chosen, setChosen] = useState<Readonly<Record<string, ConflictChoice>>>({});
  const [isApplying, setIsApplying] = useState(false);
  const [error, setError] = useState<unknown>();

  /** What was chosen before it showed that the file is on another computer no longer counts. */
  const choiceOf = ({ conflictId: id }: SyncConflict): ConflictChoice | undefined =>
    isElsewhere(diffs[id]) && chosen[id] !== 'keep_both' ? undefined : chosen[id];
  const all = conflicts?.length ?? 0;
  // Counts just the choices that still hold. With 3 conflicts and 2 valid choices, 2 < 3 keeps the
  // apply button disabled; if one of them becomes invalid, the count falls back to 1.
  const done = conflicts?.filter((conflict) => choiceOf(conflict)).length ?? 0;

  async function apply(): Promise<void> {
    setIsApplying(true);
    setError(undefined);
    // Collects what is finished, so that a failure at the third of five conflicts leaves three in
    // the list and a second attempt doesn't send the first two again.
    const resolved = new Set<string>();
    try {
      // Waits for each conflict before the next one starts; the first failure ends the loop, and
      // the later conflicts stay untouched.
      for (const conflict of conflicts ?? []) {
        const choice = choiceOf(conflict);
        if (choice) await resolve(port, conflict.conflictId, choice);
        resolved.add(conflict.conflictId);
      }
      onClose(true);
    } catch (failure) {
      // A cancelled request isn't shown as an error. The dialog just stays open with the remaining
      // choices as they were.
      if (parseHelperError(failure).code !== 'CANCELLED') setError(failure);
    }
    // Runs after success and failure alike. It must come after the loop, which goes through the
    // list that this shortens.
    remove(resolved);
    setIsApplying(false);
  }

  function leave(): void {
    // Closing is refused while choices are being sent, so the user sees how that ends.
    if (!isApplying) onClose(false);
  }

  return (
    <Dialog
      title={t(texts.title)}
      desc={isPaused ? t(texts.paused, { name }) : name}
      width={620}
      closable
      onClose={leave}
      footer={
        <>
          {all > 0 && <ResolvedCount done={done} all={all} />}
          <DialogActions isBusy={isApplying} cancelText={t(texts.later)} onCancel={leave}>
            <Button
              variant="primary"
              busy={isApplying}
              disabled={all === 0 || done < all}
              onClick={apply}
            >
              {t(texts.apply)}
            </Button>
          </DialogActions>
        </>
      }
    >
      {loadError !== undefined && (
        <Banner tone="danger">
          {t(texts.loadFailed, { why: t(conflictErrorText(loadError)) })}
        </Banner>
      )}
      {!conflicts && loadError === undefined && (
        <Status isLoading className="cfl-note">
          <Spinner size={14} />
          {t(texts.loading)}
        </Status>
      )}
      {conflicts && all === 0 && <p className="cfl-note">{t(texts.none)}</p>}
      {conflicts && all > 0 && (
        <div className="cfl-intro">
          <p>{t(texts.intro, { n: all })}</p>
          <small id={mergeNoteId}>{t(texts.noMerge)}</small>
        </div>
      )}
      {conflicts?.map((conflict) => (
        <ConflictItem
          key={conflict.conflictId}
          conflict={conflict}
          state={diffs[conflict.conflictId]}
          choice={choiceOf(conflict)}
          onChoose={(choice) => setChosen((known) => ({ ...known, [conflict.conflictId]: choice }))}
          isDisabled={isApplying}
          mergeNoteId={mergeNoteId}
        />
      ))}
      {error !== undefined && <Banner tone="danger">{t(conflictErrorText(error))}</Banner>}
    </Dialog>
  );
}

/** Done as well when somebody else was faster. */
async function resolve(port: ConflictPort, id: string, choice: ConflictChoice): Promise<void> {
  try {
    await port.resolveConflict(id, choice);
  } catch (error) {
    // The conflict is gone already, which is what the caller wanted, so `apply` goes on with the
    // next one. Other errors pass through and stop it.
    if (parseHelperError(error).code !== 'CONFLICT_NOT_FOUND') throw error;
  }
}

/**
 * False while the diff is still being read, and for other read errors: those leave all the choices
 * open. Just this one error code limits the user to keeping both versions.
 */
function isElsewhere(state: DiffState): boolean {
  return (
    state !== undefined &&
    'error' in state &&
    parseHelperError(state.error).code === 'CONFLICT_ON_OTHER_DEVICE'
  );
}

function ResolvedCount({ done, all }: { done: number; all: number }) {
  const t = useT();
  // Only `all` is filled in here, so `{done}` stays in the text and marks where to cut it. That
  // lets the number be bold wherever a language places it in the sentence.
  const [before, after] = t(texts.count, { all }).split('{done}');
  return (
    <span className="cfl-count">
      {before}
      <b>{done}</b>
      {after}
    </span>
  );
}

interface ConflictItemProps {
  conflict: SyncConflict;
  state: DiffState;
  /**
   * Comes from `choiceOf`, so it is undefined for a click that no longer counts as well as for no
   * click.
   */
  choice: ConflictChoice | undefined;
  onChoose: (choice: ConflictChoice) => void;
  isDisabled: boolean;
  /**
   * The id of the one note in the dialog's intro, which describes the disabled merge button of
   * every item.
   */
  mergeNoteId: string;
}

function ConflictItem(props: ConflictItemProps) {
  const { conflict, state, choice, onChoose, isDisabled, mergeNoteId } = props;
  // `copyPath` is cut to its file name for the note below: "docs/a.txt" gives "a.txt". Without a
  // slash `lastIndexOf` gives -1, the cut starts at 0 and the whole name stays.
  const { path, copyPath, copySide } = conflict;
  const t = useT();
  // The other choices stay visible but can't be picked, and their title says why.
  const onlyBoth = isElsewhere(state);
  return (
    <section className="cfl">
      <div className="cfl-file">
        <Icon name="file" />
        <b className="cut" data-tip={path}>
          <bdi>
            <AnyText>{path}</AnyText>
          </bdi>
        </b>
        {choice && (
          <span role="img" aria-label={t(texts.chosen)}>
            <Icon name="check" size={14} />
          </span>
        )}
      </div>
      <ConflictDiffView state={state} choice={choice} />
      <div className="cfl-acts">
        <SegmentedControl<ConflictChoice>
          label={path}
          value={choice}
          onChange={onChoose}
          disabled={isDisabled}
          options={CONFLICT_CHOICES.map(({ value, text }) => ({
            value,
            label: t(text),
            ...(onlyBoth &&
              value !== 'keep_both' && { unavailable: true, title: t(texts.elsewhere) }),
          }))}
        />
        <Button variant="ghost" size="sm" disabled aria-describedby={mergeNoteId}>
          {t(texts.merge)}
        </Button>
      </div>
      {choice === 'keep_both' && (
        <small className="cfl-note">
          {t(copySide === 'local' ? texts.localCopy : texts.cloudCopy, {
            file: copyPath.slice(copyPath.lastIndexOf('/') + 1),
          })}
        </small>
      )}
    </section>
  );
}
