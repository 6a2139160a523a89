import type {
  StartSubscriptionLoginRequest,
  SubscriptionLogin,
} from '@qd/contracts/modelSources.ts';
import { onePer } from '@qd/core/onePer.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import { createStore } from '@qd/core/stores/store.ts';
import type { Services } from '#app/services/services.ts';

export type LoginMethod = 'browser' | 'device_code';

/** Who signs in: an account that exists, or a new one by its name. */
export type LoginTarget = { provider: string } & ({ accountId: string } | { name: string });

export interface LoginState {
  method: LoginMethod;
  /** Missing before the first start, and while one way of signing in makes room for another. */
  login: SubscriptionLogin | undefined;
  isStarting: boolean;
  startError: unknown;
  isSubmitting: boolean;
  submitError: unknown;
}

export interface LoginFlowOptions {
  call: Services['call'];
  scheduler: Pick<Scheduler, 'setTimeout'>;
  target: LoginTarget;
  onSucceeded: (login: SubscriptionLogin) => void;
}

const IDLE = {
  isStarting: false,
  startError: undefined,
  isSubmitting: false,
  submitError: undefined,
};
const POLL_MS = 2000;
const FINISHED: ReadonlySet<string> = new Set(['succeeded', 'failed', 'expired', 'cancelled']);

export function isLoginFinished({ status }: SubscriptionLogin): boolean {
  return FINISHED.has(status);
}

/**
 * The service led to another new account of the provider, whose sign-in was under way already. It is
 * followed in place of the one that was asked for.
 */
export function isOtherLogin(login: SubscriptionLogin, target: LoginTarget): boolean {
  if (!('name' in target) || !target.name) return false;
  return login.account_id !== undefined && login.name !== target.name;
}

/**
 * One sign-in after the other on the cloud server, each followed to its end. The user moves it on
 * elsewhere, so it is asked after again and again. Whatever is left half-way is cancelled once.
 */
export function createLoginFlow({ call, scheduler, target, onSucceeded }: LoginFlowOptions) {
  const store = createStore<LoginState>({ ...IDLE, method: 'browser', login: undefined });
  // What was asked for one sign-in says nothing of the next.
  let run = 0;
  // An answer that was on its way while another one came tells how things were before.
  let answerCount = 0;
  let cancelledId = '';
  const place = placeAt(call, target.provider);
  const self = {};

  async function start(method: LoginMethod = store.getState().method): Promise<void> {
    run += 1;
    const ownRun = run;
    store.setState({ ...IDLE, method, isStarting: true });
    place.follower = self;
    // On a slow line it would arrive after this start, and end what that has begun.
    if (place.cancelling) await place.cancelling;
    if (ownRun !== run) return;
    try {
      const login = await call('account.StartSubscriptionLogin', startRequest(target, method));
      if (ownRun !== run) {
        if (!isOtherLogin(login, target)) void cancel(login);
        return;
      }
      store.setState({ isStarting: false });
      follow(login);
      void watch(login.login_id, ownRun);
    } catch (error) {
      if (ownRun === run) store.setState({ isStarting: false, startError: error });
    }
  }

  function follow(login: SubscriptionLogin): void {
    answerCount += 1;
    store.setState({ login });
    if (login.status === 'succeeded') onSucceeded(login);
  }

  function isRunning(): boolean {
    const { login } = store.getState();
    return login !== undefined && !isLoginFinished(login);
  }

  async function watch(login_id: string, ownRun: number): Promise<void> {
    for (;;) {
      await new Promise<void>((resolve) => scheduler.setTimeout(resolve, POLL_MS));
      if (ownRun !== run || !isRunning()) return;

      const countBefore = answerCount;
      // The next one asks again.
      const answer = await call('account.GetSubscriptionLogin', {
        login_id,
      }).catch(() => undefined);
      if (answer && ownRun === run && countBefore === answerCount) follow(answer);
    }
  }

  /** Takes what the user brings back from the provider's page. */
  async function submit(code: string): Promise<void> {
    const { login } = store.getState();
    if (!login) return;
    const ownRun = run;
    store.setState({ isSubmitting: true, submitError: undefined });
    try {
      const answer = await call('account.SubmitSubscriptionLoginCode', {
        login_id: login.login_id,
        code,
      });
      if (ownRun === run && isRunning()) follow(answer);
    } catch (error) {
      if (ownRun === run) store.setState({ submitError: error });
    } finally {
      if (ownRun === run) store.setState({ isSubmitting: false });
    }
  }

  async function switchToDeviceCode(): Promise<void> {
    run += 1;
    const ownRun = run;
    const { login } = store.getState();
    store.setState({ ...IDLE, method: 'device_code', login: undefined, isStarting: true });
    // The provider has one sign-in at a time.
    if (login) await cancel(login);
    if (ownRun === run) await start();
  }

  /** Nobody follows it any more. */
  function leave(): void {
    run += 1;
    if (place.follower === self) place.follower = undefined;
    const { login } = store.getState();
    if (login) void cancel(login);
  }

  async function cancel(login: SubscriptionLogin): Promise<void> {
    const { login_id } = login;
    const isOthers = place.follower !== undefined && place.follower !== self;
    if (isLoginFinished(login) || login_id === cancelledId || isOthers) return;
    cancelledId = login_id;
    // Without it, the sign-in ends by itself a little later.
    const cancelling = call('account.CancelSubscriptionLogin', { login_id }).catch(() => undefined);
    place.cancelling = cancelling;
    await cancelling;
    if (place.cancelling === cancelling) place.cancelling = undefined;
  }

  return { store, start, submit, switchToDeviceCode, leave };
}

/** A provider has one sign-in at a time, which the dialog opened last follows. */
interface ProviderPlace {
  follower?: object;
  cancelling?: Promise<unknown>;
}

const placesOf = onePer((_call: Services['call']) => new Map<string, ProviderPlace>());

function placeAt(call: Services['call'], provider: string): ProviderPlace {
  const places = placesOf(call);
  const place = places.get(provider) ?? {};
  places.set(provider, place);
  return place;
}

function startRequest(target: LoginTarget, method: LoginMethod): StartSubscriptionLoginRequest {
  const { provider } = target;
  return {
    provider,
    accept_terms: true,
    ...('accountId' in target
      ? { account_id: target.accountId }
      : { new_account: true, ...(target.name && { name: target.name }) }),
    ...(provider === 'chatgpt' && { method }),
  };
}
