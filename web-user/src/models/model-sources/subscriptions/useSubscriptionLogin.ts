/*
 * Ties a sign-in flow to the life of its dialog and shows its state to the component. Once the
 * flow succeeds, the model for background work is saved if one was given and the account can be
 * told for certain, and then the dialog is done. Closing after success counts as done too, and
 * unmounting leaves the flow.
 */
import type { SubscriptionLogin } from '@qd/contracts/modelSources.ts';
import { useEffect, useRef, useState } from 'react';
import type { Services } from '#app/services/services.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useStore } from '#app/useStore.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { useT } from '#kit/text/useT.ts';
import { errorMessage, useIsMounted, useLatest, useToast } from '#kit/ui/index.ts';
import { saveAssistantModel } from '../assistant-model/index.ts';
import { createLoginFlow, type LoginTarget } from './loginFlow.ts';
import { subscriptionTexts as texts } from './subscriptionTexts.ts';

export interface SubscriptionLoginOptions {
  target: LoginTarget;
  /** What the new account is to do background work with. */
  assistant?: string | undefined;
  onClose: () => void;
  onDone: (login: SubscriptionLogin) => void;
}

/** A sign-in for as long as its dialog is open. */
export function useSubscriptionLogin(options: SubscriptionLoginOptions) {
  const { target } = options;
  const t = useT();
  const toast = useToast();
  const { call } = useSettingsEnv();
  const isMounted = useIsMounted();
  // Saving and closing can both reach the end, so this lets onDone through once.
  const isDone = useRef(false);

  function end(login: SubscriptionLogin): void {
    if (isDone.current || !isMounted.current) return;
    isDone.current = true;
    options.onDone(login);
  }

  async function finish(login: SubscriptionLogin): Promise<void> {
    const { assistant } = options;
    try {
      const accountId = assistant && (await accountOf(call, login, target));
      if (accountId) {
        const { provider } = target;
        await saveAssistantModel(call, { kind: 'subscription', provider, accountId }, assistant);
      }
    } catch (error) {
      // The account is connected all the same, so a failure here is told and the dialog still
      // ends.
      toast(t(texts.assistantNotSaved, { err: errorMessage(error) }), { error: true });
    }
    // The component may have rendered again during the wait, so this takes the newest callbacks.
    latest.current.end(login);
  }

  const latest = useLatest({ end, finish });
  // Created once: a later render with another target doesn't change the flow.
  const [flow] = useState(() =>
    createLoginFlow({
      call,
      target,
      scheduler: sharedScheduler(),
      onSucceeded: (login) => void latest.current.finish(login),
    }),
  );
  useEffect(() => flow.leave, [flow]);
  const state = useStore(flow.store);

  function close(): void {
    const { login } = state;
    // What has succeeded can't be cancelled any more.
    if (login?.status === 'succeeded') end(login);
    else options.onClose();
  }

  return { ...flow, ...state, close };
}

/**
 * The account that was asked for, by its name: others may have been signed in to meanwhile. An answer
 * that names none leaves it to the list of accounts.
 */
async function accountOf(
  call: Services['call'],
  { account_id, name }: SubscriptionLogin,
  target: LoginTarget,
): Promise<string | undefined> {
  // An account that exists already gets no new model here.
  if (!('name' in target)) return undefined;
  if (account_id && name !== undefined) return name === target.name ? account_id : undefined;

  const { subscriptions = [] } = await call('account.GetModelConfig', {});
  const named = subscriptions.filter(
    (account) =>
      account.provider === target.provider &&
      (account.name ?? '') === target.name &&
      (!account_id || account.account_id === account_id),
  );
  // Two accounts of the same name give no answer, so neither gets the model by chance.
  return named.length === 1 ? named[0]?.account_id : undefined;
}
