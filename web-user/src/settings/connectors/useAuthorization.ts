/*
 * Drives one GitHub or Gmail authorization from the request for a page to its end. start gets the
 * page, remembers what the grant looked like and opens the browser; from then on the grant poll, a
 * result from the redirect, the deadline or the user may end the wait. They all go through `flow`,
 * read by readFlow so that each sees what another has just written. A separate ticket guards the
 * time before the page is known, when there may be no flow yet.
 */
import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ConnectorGrant, StartConnectRequest } from '@qd/contracts/connector.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { errorMessage, useLatest, useToast } from '#kit/ui/index.ts';
import { connectorFailure } from './connectorFailures.ts';
import { activeGrantOf, grantOf } from './grants.ts';
import { startConnect, type StartOperation } from './startConnect.ts';
import { useConnectorToasts } from './connectorToasts.ts';
import type { ConnectorWaiter } from './useConnectorResults.ts';
import { useCurrentState } from './useCurrentState.ts';
import type { Grants } from './useGrants.ts';
import { useGrantPoll } from './useGrantPoll.ts';

/**
 * An authorization of GitHub or Gmail, which a dialog follows.
 *
 *   none → waiting → none, connected
 *             ↑ ↓
 *           failed → none, left alone or connected after all
 */
export type AuthorizationFlow =
  | { step: 'waiting'; url: string; expiresAt: number; grantBefore: string }
  | { step: 'failed'; why?: TextPair };

export interface AuthorizationOptions {
  provider: 'github' | 'gmail';
  name: string;
  operation: StartOperation;
  /** Tells one state of the grant from another. */
  fingerprint: (grant: ConnectorGrant | undefined) => string;
  /** The user begins in a dialog of its own, so a start that fails is answered by a dialog too. */
  beginsInDialog?: boolean;
  /** Why the wait is over when the page has expired. */
  expiredWhy?: TextPair;
  /** The dialog has words of its own for a user who has declined. */
  hidesDenial?: boolean;
}

type StartParams = Pick<StartConnectRequest, 'scope_tier'>;

export interface Authorization extends ConnectorWaiter {
  flow: AuthorizationFlow | undefined;
  isStarting: boolean;
  /** The service doesn't offer it yet. */
  isUnavailable: boolean;
  /** Answers whether the user waited for it. */
  start: (params?: StartParams) => Promise<boolean>;
  /** Starts again as the last time. */
  retry: () => Promise<boolean>;
  reopen: () => void;
  /** Stops starting or waiting first, then closes the dialog. */
  cancel: () => void;
}

export function useAuthorization(options: AuthorizationOptions, grants: Grants): Authorization {
  const { provider, name, operation, fingerprint, beginsInDialog, expiredWhy } = options;
  const env = useSettingsEnv();
  const toast = useToast();
  const toasts = useConnectorToasts();
  const [flow, readFlow, setFlow] = useCurrentState<AuthorizationFlow | undefined>(undefined);
  const [isStarting, setIsStarting] = useState(false);
  const [isUnavailable, setIsUnavailable] = useState(false);
  const lastParams = useRef<StartParams>(undefined);
  const latestStart = useRef<symbol>(undefined);
  const latestGrants = useLatest(grants.data);

  async function start(params?: StartParams): Promise<boolean> {
    const ticket = Symbol(provider);
    // Each start replaces the ticket, so only the latest may change the state. An earlier one that
    // answers late returns false and opens no page.
    latestStart.current = ticket;
    lastParams.current = params;
    setIsStarting(true);
    setIsUnavailable(false);
    try {
      const { url, expiresAt } = await startConnect(env, operation, params);
      if (latestStart.current !== ticket) return false;
      // This is what the poll compares with, so it must come from the grants known before the user
      // authorizes. It is '' without a grant, and an expired grant counts too: reconnecting turns
      // its status from 'needs_reauth' to 'active', which already makes a difference.
      const grantBefore = fingerprint(grantOf(latestGrants.current ?? [], provider));
      setFlow({ step: 'waiting', url, expiresAt, grantBefore });
      env.openExternal(url);
    } catch (error) {
      if (latestStart.current !== ticket) return false;
      showFailedStart(error);
    }
    setIsStarting(false);
    return true;
  }

  function showFailedStart(error: unknown): void {
    const open = readFlow();
    if (isApiErrorCode(error, 'NOT_IMPLEMENTED')) {
      setIsUnavailable(true);
      if (beginsInDialog) setFlow(undefined);
      return;
    }
    if (beginsInDialog) setFlow({ step: 'failed' });
    else if (open) setFlow({ step: 'failed', why: whyOf(open) });
    toast(errorMessage(error), { error: true });
  }

  function complete(list: ConnectorGrant[]): void {
    // Without a flow the authorization has already been settled or closed, so a second report says
    // nothing. A failed flow still passes, as the user may finish in the browser after all.
    if (!readFlow()) return;
    setFlow(undefined);
    toasts.connected(name, activeGrantOf(list, provider));
  }

  function fail(reason: string): void {
    const open = readFlow();
    if (!open) {
      toasts.failed(name, connectorFailure(reason));
      return;
    }
    // With the dialog's own words, a refusal while waiting leaves `why` undefined, and one after a
    // failure keeps the earlier reason.
    const isOwnWords = options.hidesDenial && reason === 'access_denied';
    setFlow({ step: 'failed', why: isOwnWords ? whyOf(open) : connectorFailure(reason) });
  }

  // Only a waiting flow is polled. Each start sets a new flow object, which begins the poll anew
  // and discards answers meant for the former.
  useGrantPoll(flow?.step === 'waiting' ? flow : undefined, {
    listGrants: grants.list,
    isWaiting() {
      const open = readFlow();
      if (open?.step !== 'waiting') return false;
      if (serviceNow() < open.expiresAt) return true;
      setFlow({ step: 'failed', why: expiredWhy });
      return false;
    },
    onGrants(list) {
      const open = readFlow();
      const grant = activeGrantOf(list, provider);
      // An active grant isn't enough, since the user may be changing one that works. On GitHub, a
      // repo_count going from 3 to 5 alters the fingerprint and ends the wait.
      if (open?.step !== 'waiting' || !grant || fingerprint(grant) === open.grantBefore) return;
      grants.showConnected(list);
      complete(list);
    },
  });

  return {
    flow,
    isStarting,
    isUnavailable,
    start,
    complete,
    fail,
    retry: () => start(lastParams.current),
    reopen() {
      const open = readFlow();
      if (open?.step === 'waiting') env.openExternal(open.url);
    },
    cancel() {
      // Without a ticket, a start still under way can't open its page later. It then returns
      // early, so isStarting has to be reset here.
      latestStart.current = undefined;
      setIsStarting(false);
      // The first cancel while waiting leads to the failed step, where the user can retry; a
      // cancel from there closes the dialog.
      setFlow(readFlow()?.step === 'waiting' ? { step: 'failed' } : undefined);
    },
  };
}

function whyOf(flow: AuthorizationFlow): TextPair | undefined {
  return flow.step === 'failed' ? flow.why : undefined;
}
