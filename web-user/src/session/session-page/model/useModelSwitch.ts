import type { EffortLevel } from '@qd/contracts/common.ts';
import type { SwitchModelRequest } from '@qd/contracts/modelSwitch.ts';
import type { Session } from '@qd/contracts/session.ts';
import { isApiErrorCode, refusalReason, ZhEnError } from '@qd/core/api/errors.ts';
import { useRef, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { noticeFromError, useOutdateNotices, usePushNotice } from '#app/notices/index.ts';
import { isSourceUnavailable, sourceUnavailableText } from '#app/sendFailures.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { sessionViewTexts as texts } from '#app/sessions/index.ts';
import { useShowToast } from '#app/shell/index.ts';
import { useSignedInUserId } from '#app/useSignedIn.ts';
import { translate } from '#kit/text/language.ts';
import { useLatest } from '#kit/ui/index.ts';
import {
  sessionPick,
  switchModelRequest,
  type ModelSwitchChange,
} from '#models/model-choice/index.ts';
import { newSessionPrefsStoreOf, type NewSessionPrefs } from '../../new-task/selection/index.ts';
import { rememberedChoice } from './rememberedChoice.ts';

export interface ModelSwitchOptions {
  session: Session | undefined;
  reloadSession: () => Promise<void>;
  /** What the next messages run with. */
  setPicked: (effort: EffortLevel | undefined) => void;
}

export interface ModelSwitchControl {
  /** The session doesn't run with the last choice yet. */
  isSwitching: boolean;
  onEffort: (effort: EffortLevel) => void;
  onSwitch: (change: ModelSwitchChange) => Promise<void>;
  /** Lets a paused session go on with another source. Fails when the service refuses. */
  resumeOn: (request: SwitchModelRequest) => Promise<void>;
}

/**
 * Changes the model of a session, one switch at a time, and remembers the choice for new tasks. Of quick
 * choices the last one counts.
 */
export function useModelSwitch(options: ModelSwitchOptions): ModelSwitchControl {
  const { session, reloadSession, setPicked } = options;
  const { api, platform } = useAppServices();
  const userId = useSignedInUserId() ?? '';
  const pushNotice = usePushNotice();
  const outdateNotices = useOutdateNotices();
  const showToast = useShowToast();
  const isRunning = useRef(false);
  const [isSwitching, setIsSwitching] = useState(false);
  /** What the user has chosen while another switch was under way. */
  const next = useRef<ModelSwitchChange>(undefined);
  const latestSession = useLatest(session);

  function remember(prefs: NewSessionPrefs): void {
    void newSessionPrefsStoreOf(platform.storage).write(userId, prefs);
  }

  function onEffort(effort: EffortLevel): void {
    setPicked(effort);
    // It travels with the next message.
    if (session)
      remember(
        rememberedChoice(session, { ...sessionPick(session), model: session.model, effort }),
      );
  }

  async function onSwitch(change: ModelSwitchChange): Promise<void> {
    setPicked(change.effort);
    if (!session) return;
    if (isRunning.current) {
      next.current = change;
      return;
    }
    const { session_id } = session;
    outdateNotices(session_id, 'switch_model');
    const { switchedTo, compact, ...choice } = change;

    async function run(): Promise<void> {
      if (isRunning.current) throw new ZhEnError(texts.switching);
      isRunning.current = true;
      setIsSwitching(true);
      try {
        // By the time of a retry, the session may have been paused or have gone on.
        const current = latestSession.current ?? session!;
        const request = switchModelRequest(current, choice, { compact });
        await api.call('session.SwitchModel', request);
        remember(rememberedChoice(current, choice));
        await reloadSession();
      } finally {
        isRunning.current = false;
        setIsSwitching(false);
        const later = next.current;
        next.current = undefined;
        if (later) void onSwitch(later);
      }
      if (isRunning.current) return;
      const done = compact ? texts.compactedSwitched : texts.switched;
      showToast(translate(done, { model: switchedTo }));
    }

    try {
      await run();
    } catch (error) {
      // The later choice has its own end to tell.
      if (isRunning.current) return;
      setPicked(undefined);
      // Nothing is broken, and the turn may go on for long.
      if (isTurnInProgress(error)) {
        showToast(translate(texts.switchBusy));
        return;
      }
      const notice = noticeFromError('switch_model', error, switchFailureText(error));
      pushNotice(session_id, notice, isSourceUnavailable(error) ? undefined : { retry: run });
    }
  }

  async function resumeOn(request: SwitchModelRequest): Promise<void> {
    outdateNotices(request.session_id, 'switch_model');
    await api.call('session.SwitchModel', request);
    const { model, credential_source: source, subscription_provider: provider } = request;
    const ref = request.subscription_account_id ?? request.byok_key_id;
    if (session) {
      const { effort: _effort, ...choice } = rememberedChoice(session, {
        model,
        source,
        provider,
        ref,
      });
      remember(choice);
    }
    await reloadSession();
  }

  return { isSwitching, onEffort, onSwitch, resumeOn };
}

function switchFailureText(error: unknown): string {
  if (isSourceUnavailable(error)) return sourceUnavailableText();
  return translate(texts.switchFailed, { err: uiErrorText(error) });
}

function isTurnInProgress(error: unknown): boolean {
  return isApiErrorCode(error, 'CONFLICT') && refusalReason(error) === 'turn_in_progress';
}
