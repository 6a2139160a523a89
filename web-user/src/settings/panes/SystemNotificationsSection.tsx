/*
 * Brings together two separate facts: whether the user wants notifications, kept in the host
 * preferences, and whether the system permits them, read from the platform. The switches for
 * single kinds appear only when both say yes. Turning the main switch on also asks for permission
 * if it hasn't been granted, while the permission button either asks or leads to the system's
 * settings. The permission is read again whenever the user returns, since it can change without
 * the app being told.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import {
  hasSettingsPane,
  useSettingsHostPrefs,
  useSettingsPanes,
  type SettingsPrefs,
} from '#app/settings-bridge/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, SettingsRow, SettingsSection, Switch, useToast } from '#kit/ui/index.ts';
import { generalTexts as texts } from './generalTexts.ts';

const INBOX = 'inbox';

/** What the system shows of the user's tasks, and whether it may. */
export function SystemNotificationsSection() {
  const t = useT();
  const { navigate } = useSettingsEnv();
  const { notify, update } = useSettingsHostPrefs();
  const hasInbox = hasSettingsPane(useSettingsPanes(), INBOX);
  const { permission, request, isAsking, hasFailed } = useNotifyPermission();
  const openSystemSettings = useSystemSettings();

  // The wish is stored before the system is asked and stays stored if the answer is no. The switch
  // can thus be on while the permission row says 'Not allowed', and the kinds appear by themselves
  // once permission is given.
  function switchAll(browser: boolean): void {
    update({ browser });
    if (browser && permission !== 'granted') void request();
  }

  return (
    <>
      <SettingsSection
        title={t(texts.notifications)}
        actions={
          hasInbox && (
            <Button variant="plain" size="sm" onClick={() => navigate({ pane: INBOX })}>
              {t(texts.viewNotifications)}
            </Button>
          )
        }
      />
      <div className="sgroup">
        <SettingsRow title={t(texts.allowNotifications)}>
          <Switch
            label={t(texts.allowNotifications)}
            checked={notify.browser && permission !== 'unsupported'}
            disabled={isAsking || permission === 'unsupported'}
            onChange={switchAll}
          />
        </SettingsRow>
        <SettingsRow title={t(texts.systemPermission)} sub={t(texts[permission])}>
          {permission !== 'unsupported' && (
            // One button, which keeps the focus when the user has answered.
            <Button
              variant="plain"
              busy={isAsking}
              onClick={() => void (permission === 'default' ? request() : openSystemSettings())}
            >
              {t(permission === 'default' ? texts.allow : texts.systemSettings)}
            </Button>
          )}
        </SettingsRow>
      </div>
      {hasFailed && <Banner tone="danger">{t(texts.requestFailed)}</Banner>}
      {notify.browser && permission === 'granted' && (
        <div className="sgroup sp-kinds">
          <KindRow kind="done" title={texts.done} />
          <KindRow kind="attention" title={texts.attention} sub={texts.attentionSub} />
          <KindRow kind="error" title={texts.issues} sub={texts.issuesSub} />
        </div>
      )}
    </>
  );
}

interface KindRowProps {
  kind: keyof SettingsPrefs['notify'];
  title: TextPair;
  sub?: TextPair;
}

/**
 * The value is read from the nested notify object but written as a flat key: kind 'error' calls
 * update({ error: false }), just as the main switch passes browser.
 */
function KindRow({ kind, title, sub }: KindRowProps) {
  const t = useT();
  const { notify, update } = useSettingsHostPrefs();
  return (
    <SettingsRow title={t(title)} sub={sub && t(sub)}>
      <Switch
        label={t(title)}
        checked={notify[kind]}
        onChange={(isOn) => update({ [kind]: isOn })}
      />
    </SettingsRow>
  );
}

/** Whether the system shows notifications. The user may change that outside the app at any time. */
function useNotifyPermission() {
  const { notify } = useAppServices().platform;
  const { canSystemNotify } = useCaps();
  const [known, setKnown] = useState<'default' | 'granted' | 'denied'>('default');
  const [isAsking, setIsAsking] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);

  useEffect(() => {
    if (!canSystemNotify) return undefined;
    // One controller ends everything at once. It is passed as the listener options, where its
    // signal property is what counts, so abort removes both listeners; read checks the same signal
    // to drop an answer that arrives after the cleanup.
    const stop = new AbortController();
    const read = () => {
      notify.permission().then(
        (permission) => {
          if (!stop.signal.aborted) setKnown(permission);
        },
        () => {
          // What was known stays, and the next return to the window asks again.
        },
      );
    };
    read();
    window.addEventListener('focus', read, stop);
    document.addEventListener('visibilitychange', read, stop);
    return () => stop.abort();
  }, [notify, canSystemNotify]);

  async function request(): Promise<void> {
    setIsAsking(true);
    setHasFailed(false);
    try {
      // Reads the current state first, as the known one may be out of date. If the user has
      // blocked notifications since, 'denied' is taken over and requestPermission isn't called;
      // only 'default' leads to the system's question.
      const permission = await notify.permission();
      setKnown(permission === 'default' ? await notify.requestPermission() : permission);
    } catch {
      setHasFailed(true);
    } finally {
      setIsAsking(false);
    }
  }

  // Without the capability the effect above never reads anything, so known would stay at 'default'
  // and offer a button. 'unsupported' replaces it here, and the four possible values double as
  // keys into the texts.
  const permission = canSystemNotify ? known : 'unsupported';
  return { permission, request, isAsking, hasFailed } as const;
}

/** Opens the system's own settings, or says where they are. */
function useSystemSettings(): () => Promise<void> {
  const t = useT();
  const toast = useToast();
  const { notify } = useAppServices().platform;
  return async () => {
    try {
      // The await is needed although the promise is returned: without it a rejection would pass by
      // the catch and the toast would not show. A success returns here, so the toast is left for a
      // failure or a platform without this method.
      if (notify.openSystemSettings) return await notify.openSystemSettings();
    } catch {
      // The user is told the way below.
    }
    toast(t(texts.findSettings));
  };
}
