import type { Plan } from '@qd/contracts/billing.ts';
import { useEffect, useState, type ReactNode } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, classNames, Dialog, errorMessage, Icon, useLatest } from '#kit/ui/index.ts';
import { useGeoLabel } from '../planGeos.ts';
import { planSpecName } from '../planSpecs.ts';
import { SparkleIcon } from '../plusPieces.tsx';
import { plusTexts } from '../plusTexts.ts';
import './activation.css';
import { activationPhaseTexts, isWaitingPhase, type CheckoutPhase } from './checkoutPhase.ts';
import { useActivationStatus } from './useActivationStatus.ts';

export interface PlusActivationProps {
  /** The order to confirm. */
  orderNo?: string | undefined;
  /** The payment page said that the user gave up there. */
  canceled?: boolean;
  /** How long to wait for a result. */
  limitMs: number;
  /** What to say while waiting. */
  waitingText?: string;
  /** The payment is made in another window. */
  external?: boolean;
  onClose?: () => void;
  /** Begins to use the plan. */
  onStart?: (() => void) | undefined;
  /** Offers nothing else then. */
  startOnly?: boolean;
  startLabel?: string | undefined;
  /** Leads back to the sheet that orders. */
  onRetry?: () => void;
  /** Told each phase when it is first shown. */
  onPhase?: (phase: CheckoutPhase) => void;
}

const MARKS: Readonly<Partial<Record<CheckoutPhase, ReactNode>>> = {
  success: <Icon name="okcircle" size={22} />,
  failed: <Icon name="warn" size={22} />,
  canceled: <Icon name="minus" size={22} />,
  timeout: <Icon name="time" size={22} />,
};

/** Follows a payment and says what is true of it. */
export function PlusActivation(props: PlusActivationProps) {
  const { orderNo, canceled = false, limitMs, waitingText, external, onRetry } = props;
  const t = useT();
  const status = useActivationStatus(orderNo, canceled, limitMs);
  const { data, shown } = status;
  const latestOnPhase = useLatest(props.onPhase);
  useEffect(() => {
    if (shown) latestOnPhase.current?.(shown);
  }, [shown, latestOnPhase]);

  const { detail, order } = data.data ?? {};
  const isSuccess = shown === 'success';
  const server = useServerConfigLine(
    detail?.plan,
    detail?.subscription?.geo,
    detail?.subscription?.workspace_id,
    isSuccess,
  );
  const hasFailed = !shown && data.error !== undefined;
  const isUnpaid = shown === 'timeout' && external && onRetry;
  const known = activationPhaseTexts(shown ?? 'confirming', {
    plan: detail?.plan,
    waitingText,
    isRefunded: order?.status === 'refunded',
  });
  const title = hasFailed
    ? t(plusTexts.resultLoadFailed)
    : isUnpaid
      ? t(plusTexts.unpaidTitle)
      : known.title;
  const text = hasFailed
    ? errorMessage(data.error)
    : isUnpaid
      ? t(plusTexts.unpaidText)
      : known.text;
  const isWaiting = !hasFailed && isWaitingPhase(shown ?? 'confirming');

  return (
    <Dialog
      title={title}
      desc={isSuccess ? server : text}
      hero={isWaiting ? 'spin' : <span>{MARKS[hasFailed || !shown ? 'failed' : shown]}</span>}
      width={480}
      closable
      className={classNames('sp-plusres', isSuccess && 'ok')}
      onClose={() => props.onClose?.()}
      footer={<ActivationActions {...props} status={status} />}
    >
      {isSuccess && (
        <p className="sp-plusres-note">
          <SparkleIcon size={14} />
          {text}
        </p>
      )}
      {orderNo && !isSuccess && <small>{t(plusTexts.orderNo, { no: orderNo })}</small>}
    </Dialog>
  );
}

interface ActionsProps extends PlusActivationProps {
  status: ReturnType<typeof useActivationStatus>;
}

/** What can be done next; the main way stands last. */
function ActivationActions({ status, ...props }: ActionsProps) {
  const { external, onClose, onStart, startOnly, startLabel, onRetry } = props;
  const { data, shown, restart } = status;
  const t = useT();
  const [isChecking, setIsChecking] = useState(false);

  /** The payment may have arrived since the last look. */
  async function retry(): Promise<void> {
    setIsChecking(true);
    const phase = await status.check().catch(() => 'timeout' as const);
    setIsChecking(false);
    if (phase === 'timeout') onRetry?.();
  }

  const close = <Button onClick={onClose}>{t(plusTexts.close)}</Button>;
  const main = (label: string, onClick: (() => void) | undefined) => (
    <Button variant="primary" onClick={onClick}>
      {label}
    </Button>
  );

  if (shown === 'success') {
    if (onStart && !startOnly) {
      return (
        <>
          <Button onClick={onClose}>{t(plusTexts.viewServer)}</Button>
          {main(t(plusTexts.startNow), onStart)}
        </>
      );
    }
    return main(startLabel || t(plusTexts.getStarted), onStart ?? onClose);
  }
  if (shown === 'timeout') {
    const canRetry = external && onRetry;
    return (
      <>
        {close}
        <Button variant={canRetry ? 'secondary' : 'primary'} onClick={restart}>
          {t(plusTexts.refresh)}
        </Button>
        {canRetry && (
          <Button variant="primary" busy={isChecking} onClick={() => void retry()}>
            {t(plusTexts.retry)}
          </Button>
        )}
      </>
    );
  }
  const canOrderAgain = (shown === 'failed' || shown === 'canceled') && onRetry;
  return (
    <>
      {close}
      {canOrderAgain && main(t(plusTexts.resubscribe), onRetry)}
      {!shown && data.error !== undefined && main(t(plusTexts.retry), () => void data.reload())}
    </>
  );
}

/** What the new cloud server is, where it stands and under which address it is seen. */
function useServerConfigLine(
  plan: Plan | undefined,
  geoId: string | undefined,
  workspaceId: string | undefined,
  isSuccess: boolean,
): ReactNode {
  const { call } = useSettingsEnv();
  const t = useT();
  const region = useGeoLabel(plan, geoId, isSuccess);
  const asked = isSuccess ? workspaceId : undefined;
  const { data: server } = useAsyncData(
    async () => asked && call('lifecycle.GetEnvironment', { workspace_id: asked }),
    [asked],
  );
  const address = asked && server ? server.egress_ip : undefined;
  const line = [plan?.os_family === 'linux' && 'Linux', planSpecName(plan), region]
    .filter(Boolean)
    .join(' · ');
  if (!address) return line;
  return (
    <>
      {line && `${line}\u00a0· `}
      {t(plusTexts.egressIp)} <span className="sp-plusres-ip">{address}</span>
    </>
  );
}
