/*
 * Renders one found item as a list row with a checkbox, a line of facts and, where they apply, a
 * link for naming a secret and a choice between the cloud's version and the device's. The
 * decisions live in the shared `sync` object: the row reads `sync.choices`, works out from them
 * whether the item can be taken, and sends each change back through `select`, `replace` or
 * `nameSecret`. The row itself holds only whether its secret picker is open, and the picker holds
 * a draft that reaches `sync` on confirmation.
 */
import { useId, useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Button, classNames, RadioChoices, Select } from '#kit/ui/index.ts';
import { filled, kindTexts, versionText } from '../libraryRows.ts';
import { candidateNote, candidateSelectable, type SyncCandidate } from './syncCandidates.ts';
import { syncTexts as texts } from './syncTexts.ts';
import type { DeviceSync } from './useDeviceSync.ts';

export interface CandidateRowProps {
  candidate: SyncCandidate;
  sync: DeviceSync;
  /** It is the first that the user can take. */
  isFirst: boolean;
  /**
   * Closes the whole dialog, not just the picker. The picker needs it before it leads to the pane
   * where secrets are added.
   */
  onClose: () => void;
}

/** One item that was found, and what has to be decided before it can be shared. */
export function CandidateRow(props: CandidateRowProps) {
  const { candidate, sync, isFirst } = props;
  const { key, name, scan, version, alreadyShared, plaintext, localPath, conflict } = candidate;
  const t = useT();
  const id = useId();
  // Has three states: undefined until the picker is first opened, true while it is open, false
  // once it has closed. Only false puts the focus on the checkbox when it mounts again; starting
  // with false would make every row ask for the focus.
  const [isPicking, setIsPicking] = useState<boolean>();
  const { choices } = sync;
  const canSelect = candidateSelectable(candidate, choices);
  // A key can be among the selected while its item can't be taken, for instance when a credential
  // still lacks a secret. Asking for both keeps such a row unticked.
  const isSelected = canSelect && choices.selected.has(key);
  const secretName = choices.secretNames.get(key);
  const note = candidateNote(candidate, choices);

  if (isPicking) {
    return (
      <li className="sy-item">
        <SecretReferencePicker {...props} onDone={() => setIsPicking(false)} />
      </li>
    );
  }
  const conflictTitle = conflict?.version
    ? t(texts.cloudHasVersion, { v: conflict.version })
    : t(texts.cloudHasName);
  // An item already shared shows a tick but stays disabled. With a conflict, ticking isn't enough:
  // the choice begins at 'keep', and `candidatesToSync` passes the item over until its key is in
  // `replacing`.
  return (
    <li className={classNames('sy-item', !canSelect && 'is-off')}>
      <input
        id={id}
        type="checkbox"
        // Where the scan or the choice of a secret leads.
        autoFocus={isFirst || isPicking === false}
        checked={alreadyShared || isSelected}
        disabled={!canSelect}
        aria-describedby={`${id}-facts`}
        onChange={({ target }) => sync.select(key, target.checked)}
      />
      <div>
        <label htmlFor={id}>
          <AnyText>{name}</AnyText>
        </label>
        <small id={`${id}-facts`}>
          {filled(t(kindTexts[scan.kind]), versionText(version), note && t(note)).join(' · ')}
        </small>
        {plaintext && !localPath && !alreadyShared && (
          <button type="button" className="lb-link" onClick={() => setIsPicking(true)}>
            {secretName ? `\${${secretName}}` : t(texts.useSecret)}
          </button>
        )}
        {isSelected && conflict && (
          <div className="sy-conflict">
            <small>{conflictTitle}</small>
            <RadioChoices
              inline
              label={conflictTitle}
              name={`${id}-conflict`}
              value={choices.replacing.has(key) ? 'replace' : 'keep'}
              options={[
                { value: 'keep', title: t(texts.keepCloud) },
                { value: 'replace', title: t(texts.useDevice) },
              ]}
              onChange={(choice) => sync.replace(key, choice === 'replace')}
            />
          </div>
        )}
      </div>
    </li>
  );
}

/** Names the workspace's secret that stands for the credential in an item's configuration. */
function SecretReferencePicker(props: CandidateRowProps & { onDone: () => void }) {
  const { candidate, sync, onClose, onDone } = props;
  const { secretNames } = sync;
  const t = useT();
  const { navigate } = useSettingsEnv();
  const [chosen, setChosen] = useState(sync.choices.secretNames.get(candidate.key));
  // Derived rather than stored, so the first secret is offered even if the names arrive after the
  // picker has opened. It is undefined only when nothing was chosen and the workspace has no
  // secrets; then the button for adding one appears instead.
  const secretName = chosen ?? secretNames[0];
  const label = `${candidate.name} · ${t(texts.workspaceSecret)}`;
  return (
    <div className="sy-picker">
      <b>{label}</b>
      {secretName && (
        <Select
          aria-label={label}
          value={secretName}
          options={secretNames.map((name) => ({ value: name, label: name }))}
          onChange={setChosen}
        />
      )}
      <small>{t(texts.onlyReference)}</small>
      <div>
        {secretName ? (
          <Button
            autoFocus
            size="sm"
            onClick={() => {
              // Until this call the choice is only local, so cancelling leaves the earlier binding
              // as it was.
              sync.nameSecret(candidate.key, secretName);
              onDone();
            }}
          >
            {t(texts.useReference)}
          </Button>
        ) : (
          <Button
            autoFocus
            size="sm"
            onClick={() => {
              onClose();
              navigate({ pane: 'wsvars' });
            }}
          >
            {t(texts.addSecret)}
          </Button>
        )}
        <Button size="sm" variant="ghost" onClick={onDone}>
          {t(commonWords.cancel)}
        </Button>
      </div>
    </div>
  );
}
