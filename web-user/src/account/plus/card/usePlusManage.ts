import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import { useEffect, useState, type ReactNode } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { useT } from '#kit/text/useT.ts';
import { errorMessage, useConfirmDialog, useToast } from '#kit/ui/index.ts';
import { manageErrorText } from '../planErrors.ts';
import { isStripeSubscription, plusPeriodEnd, plusStateOf } from '../planState.ts';
import { formatPlanDate } from '../planTimes.ts';
import { plusTexts } from '../plusTexts.ts';

export interface PlusManage {
  /** Paid online. Nothing else can be managed here. */
  stripe: boolean;
  /** What is going on; empty when nothing is. */
  busy: '' | 'portal' | 'resume';
  /** Opens the page where payments are managed. */
  portal: () => Promise<void>;
  resume: () => Promise<void>;
  /** Asks first. */
  cancel: () => void;
  /** The question; draw it anywhere. */
  confirmNode: ReactNode;
}

/** What can be done with a subscription. `reload` reads it again. */
export function usePlusManage(
  detail: SubscriptionDetail | undefined,
  reload: () => Promise<unknown>,
): PlusManage {
  const { call, openExternal, plus } = useSettingsEnv();
  const t = useT();
  const toast = useToast();
  const question = useConfirmDialog(failureText);
  const [busy, setBusy] = useState<PlusManage['busy']>('');
  const watchReturn = useReloadOnReturn(reload);
  const { subscription_id } = detail?.subscription ?? {};
  const params = subscription_id ? { subscription_id } : {};

  async function run(kind: PlusManage['busy'], action: () => Promise<void>): Promise<void> {
    setBusy(kind);
    try {
      await action();
    } catch (error) {
      toast(failureText(error), { error: true });
    }
    setBusy('');
  }

  async function openPortal(): Promise<void> {
    const return_url = plus?.portalReturnUrl;
    const session = await call('billing.CreatePortalSession', {
      ...(return_url && { return_url }),
    });
    const url = safeUrl(session.url);
    if (!url) throw new ZhEnError(plusTexts.portalUnavailable);
    watchReturn();
    if (plus) plus.redirect(url);
    else openExternal(url);
  }

  async function resume(): Promise<void> {
    await call('billing.ResumeSubscription', params);
    await reload();
    toast(t(plusTexts.resumed));
  }

  function cancel(): void {
    const end = formatPlanDate(plusPeriodEnd(detail, plusStateOf(detail)));
    question.open({
      title: t(plusTexts.cancelAsk),
      desc: t(plusTexts.cancelDesc, { end }),
      confirmText: t(plusTexts.cancelRenewal),
      cancelText: t(plusTexts.keep),
      danger: true,
      async onConfirm() {
        await call('billing.CancelAtPeriodEnd', params);
        await reload();
        toast(t(plusTexts.canceledUntil, { end }));
      },
    });
  }

  return {
    stripe: isStripeSubscription(detail),
    busy,
    portal: () => run('portal', openPortal),
    resume: () => run('resume', resume),
    cancel,
    confirmNode: question.element,
  };
}

const failureText = (error: unknown): string => manageErrorText(error, errorMessage);

/**
 * Payments are managed on another page. What was changed there shows once the user is back, also where
 * the browser brings this page back just as it was left.
 */
function useReloadOnReturn(reload: () => Promise<unknown>): () => void {
  const [isAway, setIsAway] = useState(false);
  useEffect(() => {
    if (!isAway) return undefined;
    const comeBack = () => void reload();
    const events = ['focus', 'pageshow'];
    for (const event of events) window.addEventListener(event, comeBack);
    return () => {
      for (const event of events) window.removeEventListener(event, comeBack);
    };
  }, [isAway, reload]);
  return () => setIsAway(true);
}
