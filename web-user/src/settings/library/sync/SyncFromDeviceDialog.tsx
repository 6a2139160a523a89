/*
 * Leads the user from choosing a machine, through a scan and a selection, to the result of
 * sharing. `useDeviceSync` holds the phase, the candidates and the choices; the dialog turns the
 * phase into the body shown and into the one main button of the footer. The machine's id flows
 * into that hook, and the same `sync` object is handed down to the list and its rows, so the
 * count, the consent and the button follow each tick. Changing the machine resets the hook.
 */
import type { Plugin } from '@qd/contracts/plugin.ts';
import { useRef, useState, type ReactNode, type RefObject } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { isCloudVm } from '#computer/machines/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, ErrorBanner, Icon, Select, Spinner, Status } from '#kit/ui/index.ts';
import { libraryErrorText } from '../helperFailure.ts';
import { ItemLine } from '../ItemLine.tsx';
import { libraryTexts } from '../libraryTexts.ts';
import { machineLabel, type LibraryMachine } from '../useLibraryData.ts';
import { CandidateRow } from './CandidateRow.tsx';
import './sync.css';
import { candidateSelectable } from './syncCandidates.ts';
import { syncTexts as texts } from './syncTexts.ts';
import { useDeviceSync, type DeviceSync } from './useDeviceSync.ts';

export interface SyncFromDeviceDialogProps {
  /** The machine to begin with, by its id. */
  initial?: string;
  /** The key of an item that is wanted from the start. */
  preselect?: string;
  machines: readonly LibraryMachine[];
  /** The workspace's library. */
  cloud: readonly Plugin[];
  /**
   * Also passed down to the rows, whose secret picker closes the dialog before it opens another
   * pane.
   */
  onClose: () => void;
  onSynced: () => void;
  /**
   * Run by the main button once a sync is done and nothing has failed.
   */
  onViewCloud: () => void;
}

/** Finds what is installed on this computer, and shares what the user chooses with the workspace. */
export function SyncFromDeviceDialog(props: SyncFromDeviceDialogProps) {
  const { initial, preselect, machines, cloud, onClose, onSynced, onViewCloud } = props;
  const t = useT();
  const { me } = useSettingsEnv();
  // Undefined as long as the machine is left to the fallback below, which can still change with
  // the list. An id set here wins over the fallback.
  const [chosenId, setChosenId] = useState(initial);
  // This computer may be recognised only after the dialog has opened.
  const machineId = chosenId ?? (machines.find(({ isHere }) => isHere) ?? machines[0])?.machine_id;
  // Undefined when the list is empty or doesn't hold the initial id. Scanning is then impossible
  // and `CannotScan` is shown.
  const machine = machines.find(({ machine_id }) => machine_id === machineId);
  const sync = useDeviceSync({ machineId, cloud, preselect, onSynced });
  const { phase, wanted, failed, acknowledgeHooks } = sync;
  // The checkbox is rendered deep in `Candidates`, while the link that leads to it stands in the
  // footer. The ref joins the two and is null while no checkbox is shown.
  const consent = useRef<HTMLInputElement>(null);
  const isWorking = phase === 'scanning' || phase === 'syncing';
  const canScan = machine?.isHere === true && sync.canScan;
  // Looks at the items that would really be shared, not at all that were found. With one wanted
  // item that has hooks, the button is blocked; unticking that item frees it again without
  // consent.
  const needsConsent = wanted.some(({ hooks }) => hooks) && !acknowledgeHooks;

  function scan(): void {
    // Pins the machine that the fallback gave. Otherwise a change in the list during or after the
    // scan could switch `machineId` under results that came from another machine.
    setChosenId(machineId);
    void sync.scan();
  }

  const main = mainAction();
  /** What the main button does now. */
  function mainAction(): { text: string; disabled?: boolean; run: () => void } {
    // Each phase returns, and there is no default. Under strict null checks, a new phase without a
    // case here fails to compile.
    switch (phase) {
      case 'choose':
        return { text: t(texts.scanDevice), disabled: !canScan, run: scan };
      case 'select':
        // `wanted` can be empty although boxes are ticked, as when the only ticked item has a
        // conflict and the cloud's version is kept.
        return {
          text: t(texts.syncSelected),
          disabled: wanted.length === 0 || needsConsent,
          run: () => void sync.sync(),
        };
      case 'done':
        // A single failed item is enough to offer the retry in place of the way to the library.
        return failed.length > 0
          ? { text: t(texts.retryIncomplete), run: () => void sync.retry() }
          : { text: t(texts.viewCloud), run: onViewCloud };
      // The button is shown busy in these phases, so it has a text but nothing to run.
      case 'scanning':
      case 'syncing':
        return { text: t(texts.working), run: () => {} };
    }
  }

  return (
    <Dialog
      title={t(libraryTexts.syncFromDevice)}
      width={520}
      height={520}
      closable
      onClose={onClose}
      footer={
        <>
          {phase === 'select' && (
            <span className="sy-count">
              {t(texts.willSync, { n: wanted.length })}
              {needsConsent && (
                <button type="button" className="lb-link" onClick={() => consent.current?.focus()}>
                  {t(texts.reviewHooks)}
                </button>
              )}
            </span>
          )}
          <span className="sp" />
          <Button onClick={onClose}>
            {t(phase === 'done' ? commonWords.close : commonWords.cancel)}
          </Button>
          <Button variant="primary" busy={isWorking} disabled={main.disabled} onClick={main.run}>
            {main.text}
          </Button>
        </>
      }
    >
      <div className="qd-fld">
        <span className="qd-fld__label">{t(texts.sourceDevice)}</span>
        <Select
          aria-label={t(texts.sourceDevice)}
          value={machineId ?? ''}
          options={machines.map((one) => ({
            value: one.machine_id,
            label: machineLabel(one, t),
          }))}
          disabled={isWorking || phase === 'done' || machines.length === 0}
          onChange={(id) => {
            // What was found belongs to the machine chosen before, so a new choice must come with
            // a reset. The select is disabled while work is running and once it is done, which
            // keeps this from cutting into a run.
            setChosenId(id);
            sync.reset();
          }}
        />
      </div>
      <p className="lb-target">
        <Icon name="cloud" />
        <span>
          {t(texts.syncTo)} <b>{me.workspace.name || t(libraryTexts.personalWorkspace)}</b>
        </span>
      </p>
      <ErrorBanner error={sync.error} format={libraryErrorText} />
      {phase === 'choose' &&
        (canScan ? (
          <p className="lb-note">{t(texts.scanNote)}</p>
        ) : (
          <CannotScan machine={machine} />
        ))}
      {phase === 'scanning' && (
        <Working title={t(texts.scanning)}>{machine && machineLabel(machine, t)}</Working>
      )}
      {phase === 'syncing' && <Working title={t(texts.syncing)}>{t(texts.syncingNote)}</Working>}
      {phase === 'select' && <Candidates sync={sync} consent={consent} onClose={onClose} />}
      {phase === 'done' && <Result sync={sync} />}
    </Dialog>
  );
}

/** Tells where else the machine's items can be found. */
function CannotScan({ machine }: { machine: LibraryMachine | undefined }) {
  const t = useT();
  // Falsy for an ordinary machine and when there is none. Then the offline title appears with the
  // advice to open the client; a server or a cloud VM gets its own text and no title.
  const elsewhere =
    machine?.kind === 'server'
      ? texts.onServer
      : machine && isCloudVm(machine) && texts.onCloudServer;
  return (
    <div className="sy-state">
      <Icon name="cloud-off" size={22} />
      {!elsewhere && <b>{t(texts.deviceOffline)}</b>}
      <span>{t(elsewhere || texts.openClient)}</span>
    </div>
  );
}

function Working({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Status as="div" isLoading className="sy-state" aria-busy>
      <Spinner size={22} />
      <b>{title}</b>
      <span>{children}</span>
    </Status>
  );
}

interface CandidatesProps {
  sync: DeviceSync;
  consent: RefObject<HTMLInputElement | null>;
  onClose: () => void;
}

function Candidates({ sync, consent, onClose }: CandidatesProps) {
  const t = useT();
  const { candidates, choices, wanted, acknowledgeHooks, setAcknowledgeHooks } = sync;
  // The row that takes the focus when the list appears. It may become another row as the choices
  // change, but React applies `autoFocus` only on mounting, so the focus doesn't jump.
  const first = candidates.find((candidate) => candidateSelectable(candidate, choices));
  // The consent box is shown under the same condition on `wanted` that the dialog uses for
  // `needsConsent`. The two must agree, or the footer's link would have no box to focus.
  return (
    <>
      <p className="sy-found">
        <b>{t(texts.found, { n: candidates.length })}</b>
        <small>{t(texts.unselectedStay)}</small>
      </p>
      <ul className="sy-list">
        {candidates.map((candidate) => (
          <CandidateRow
            key={candidate.key}
            candidate={candidate}
            sync={sync}
            isFirst={candidate === first}
            onClose={onClose}
          />
        ))}
      </ul>
      {wanted.some(({ hooks }) => hooks) && (
        <label className="sy-consent">
          <input
            ref={consent}
            type="checkbox"
            checked={acknowledgeHooks}
            onChange={({ target }) => setAcknowledgeHooks(target.checked)}
          />
          <span>
            {t(texts.allowHooks)}
            <small>{t(texts.hooksNote)}</small>
          </span>
        </label>
      )}
    </>
  );
}

function Result({ sync: { completeCount, failed } }: { sync: DeviceSync }) {
  const t = useT();
  // Decides icon, title and list together. With 3 complete and 1 failed, the title tells both
  // numbers and the one failed item is listed with its reason; with none failed, only the 3 are
  // told.
  const isWhole = failed.length === 0;
  return (
    <>
      <Status as="div" className="sy-state">
        <Icon name={isWhole ? 'okcircle' : 'info'} size={22} />
        <b>
          {isWhole
            ? t(texts.synced, { n: completeCount })
            : t(texts.partlySynced, { ok: completeCount, bad: failed.length })}
        </b>
        <span>{t(texts.doneNote)}</span>
      </Status>
      {!isWhole && (
        <ul className="ad-preview">
          {failed.map(({ key, name, reason }) => (
            <ItemLine key={key} icon="warn" name={name}>
              {reason}
            </ItemLine>
          ))}
        </ul>
      )}
    </>
  );
}
