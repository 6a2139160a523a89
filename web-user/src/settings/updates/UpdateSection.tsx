/*
 * Shows the update settings: two switches for the host's preferences, and a row with the update's
 * status and next step. The preferences are loaded and saved here, while the status comes from the
 * shared controller. Both report failures into one banner, and each new attempt clears it first. A
 * saved preference is also passed to the controller, because its notices depend on it.
 */
import type { SystemPrefs } from '@qd/core/ipc/records.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, SettingsRow, SettingsSection, Switch } from '#kit/ui/index.ts';
import { useStore } from '#app/useStore.ts';
import { useUpdateController } from './updateAccess.ts';
import type { UpdateController, UpdateSnapshot } from './updateController.ts';
import { areUpdatesAutomatic, isWaitingForTasks } from './updateRules.ts';
import './updates.css';
import { updateSectionTexts as texts } from './updateTexts.ts';
import { updateStatusText } from './updateWords.ts';
import { useVersionLabel } from './useVersionLabel.ts';

/** The app's updates in the general settings. Nothing where the app can't update itself. */
export function UpdateSection() {
  const t = useT();
  const updates = useUpdateController();
  const [failure, setFailure] = useState<string>();
  // Called before the early return because hooks must run in the same order on each render; hence
  // `ctl` may be undefined.
  const { prefs, change } = useUpdatePrefs(updates?.ctl, setFailure);
  if (!updates) return null;
  return (
    <>
      <SettingsSection title={t(texts.updates)} />
      <div className="sgroup">
        {prefs && <UpdatePrefsSwitches prefs={prefs} onChange={(patch) => void change(patch)} />}
        <StatusRow {...updates} onFailure={setFailure} />
      </div>
      {failure && <Banner tone="danger">{failure}</Banner>}
    </>
  );
}

export interface UpdatePrefsSwitchesProps {
  prefs: SystemPrefs;
  onChange: (patch: Partial<SystemPrefs>) => void;
}

function UpdatePrefsSwitches({ prefs, onChange }: UpdatePrefsSwitchesProps) {
  const t = useT();
  // A preference that was never set counts as on; only an explicit `false` turns it off.
  const isChecking = prefs.autoCheckUpdates !== false;
  return (
    <>
      <SettingsRow title={t(texts.autoCheck)} sub={t(texts.autoCheckSub)}>
        <Switch
          label={t(texts.autoCheck)}
          checked={isChecking}
          onChange={(autoCheckUpdates) => onChange({ autoCheckUpdates })}
        />
      </SettingsRow>
      <SettingsRow
        title={t(texts.autoDownload)}
        sub={t(texts.autoDownloadSub)}
        className={isChecking ? undefined : 'ud-off'}
      >
        <Switch
          label={t(texts.autoDownload)}
          checked={areUpdatesAutomatic(prefs)}
          disabled={!isChecking}
          onChange={(autoDownloadUpdates) => onChange({ autoDownloadUpdates })}
        />
      </SettingsRow>
    </>
  );
}

interface StatusRowProps {
  ctl: UpdateController;
  snap: UpdateSnapshot;
  onFailure: (text: string | undefined) => void;
}

function StatusRow({ ctl, snap, onFailure }: StatusRowProps) {
  const t = useT();
  const { platform } = useAppServices();
  const current = useVersionLabel();
  const { status, checked, restarting } = snap;
  // Names are looked up only while a restart waits; otherwise the empty list keeps the hook call
  // in place without any titles.
  const waitingNames = useTitles(isWaitingForTasks(status) ? status.waitingFor : NONE);
  const row = updateStatusText(status, t, { current, checked, restarting, waitingNames });
  const { title, sub, action, busy, primary, cancel, progress } = row;

  // Runs the row's one button. `cancel` in the row's text decides whether it takes back a waiting
  // restart or goes on to the next step, so the label and the action come from the same source.
  async function act(): Promise<void> {
    onFailure(undefined);
    try {
      await (cancel ? ctl.cancelInstall() : ctl.go());
    } catch (error) {
      onFailure(uiErrorText(error));
    }
  }

  // `progress` is a fraction: 0.42 gives a bar 42% wide and the value 42. It is compared with
  // `undefined` because 0 must show the bar as well.
  if (progress !== undefined) {
    return (
      <SettingsRow
        title={title}
        sub={
          <span
            role="progressbar"
            aria-label={sub}
            aria-valuemin={0}
            aria-valuemax={100}
            aria-valuenow={Math.round(progress * 100)}
            className="ud-bar"
          >
            <i style={{ width: `${progress * 100}%` }} />
          </span>
        }
      >
        <span className="ud-percent">{action}</span>
      </SettingsRow>
    );
  }
  // Holds the download address itself, and only when preparing the update failed, so the manual
  // way is offered in that case alone.
  const byHand = status.state === 'error' && status.during === 'prepare' && status.downloadUrl;
  return (
    <SettingsRow title={title} sub={sub}>
      {byHand && (
        <Button variant="ghost" onClick={() => platform.openExternal(byHand)}>
          {t(texts.downloadManually)}
        </Button>
      )}
      <Button
        variant={primary ? 'primary' : 'plain'}
        busy={status.state === 'checking'}
        disabled={busy}
        onClick={() => void act()}
      >
        {action}
      </Button>
    </SettingsRow>
  );
}

const NONE: readonly string[] = [];

function useTitles(sessionIds: readonly string[]): readonly (string | undefined)[] {
  const byId = useStore(useAppServices().stores.sessions, (state) => state.byId);
  // An unknown session and an empty title both give `undefined`. The result keeps the order and
  // length of the ids.
  return sessionIds.map((id) => byId.get(id)?.title || undefined);
}

/** The host's switches. What it refuses goes back to what it was. */
function useUpdatePrefs(
  ctl: UpdateController | undefined,
  onFailure: (text: string | undefined) => void,
) {
  const t = useT();
  const { system } = useAppServices().platform;
  const [prefs, setPrefs] = useState<SystemPrefs>();
  useEffect(() => {
    // An answer that comes after unmounting or for an earlier `system` is dropped.
    let isCurrent = true;
    system?.getPrefs().then(
      (loaded) => {
        if (isCurrent) setPrefs(loaded);
      },
      () => {
        // Without them the section shows the update alone.
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [system]);

  async function change(patch: Partial<SystemPrefs>): Promise<void> {
    // Nothing can be changed until the preferences have loaded, as there would be nothing to go
    // back to.
    if (!system || !prefs) return;
    onFailure(undefined);
    // Shows the choice at once, before the host has answered.
    setPrefs({ ...prefs, ...patch });
    try {
      // Only the patch is sent, but the host's full answer replaces the guess, so the switches
      // show what was really stored.
      const saved = await system.setPrefs(patch);
      setPrefs(saved);
      ctl?.setAutoDownload(areUpdatesAutomatic(saved));
    } catch (error) {
      // `prefs` is still the value from before the change, since the closure keeps that of its
      // render.
      setPrefs(prefs);
      onFailure(t(texts.saveFailed, { error: uiErrorText(error) }));
    }
  }

  return { prefs, change };
}
