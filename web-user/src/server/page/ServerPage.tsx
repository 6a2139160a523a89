import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import type { DesktopStatus } from '@qd/contracts/desktop.ts';
import type { Environment, Workspace } from '@qd/contracts/workspace.ts';
import type { ComponentType, ReactNode } from 'react';
import { Link, useNavigate } from 'react-router';
import { PlusEmptyCard, usePlusManage, type PlusManage } from '#account/plus/card/index.ts';
import {
  CountryFlag,
  PayReturnFlow,
  plusPeriodEnd,
  plusPriceOf,
  plusStateOf,
  priceTag,
  usePlanGeos,
  usePollWhile,
} from '#account/plus/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { settingsUrl } from '#app/settings-bridge/index.ts';
import type { AsyncData } from '#app/useAsyncData.ts';
import type { EnvStatusBadge } from '#app/workspace/index.ts';
import { regionName } from '#kit/regions/index.ts';
import { renderWithElements } from '#kit/text/renderWithElements.tsx';
import { useLang, useT } from '#kit/text/useT.ts';
import {
  Banner,
  Button,
  copyResultTexts,
  ErrorBanner,
  Fact,
  IconButton,
  PageTitle,
  Spinner,
  Status,
  tryCopy,
  useToast,
} from '#kit/ui/index.ts';
import '#kit/ui/SettingsRow.css';
import { serverTexts as texts } from '../serverTexts.ts';
import { useGeoLatency, type DesktopCardProps } from '../desktop/index.ts';
import './page.css';
import {
  formatMoney,
  formatMonthDay,
  formatStorage,
  formatTraffic,
  isToBeOffered,
  renewsItself,
  UNKNOWN,
} from './serverFacts.ts';
import { useDesktopStatusPoll } from './useDesktopStatusPoll.ts';
import type { PayReturn } from './usePayReturn.ts';

export interface ServerPageProps extends PayReturn {
  /** The top bar of the page. */
  Head: ComponentType;
  /** The cloud server; null when there is none. */
  env: Environment | null;
  /** It runs. */
  ready: boolean;
  workspace: Workspace;
  /** Its state in words. */
  status: EnvStatusBadge | undefined;
  subscription: Pick<AsyncData<SubscriptionDetail>, 'data' | 'error' | 'reload'>;
  /** Of those that run on it. */
  projectCount: number | undefined;
  renderDesktopCard: (card: DesktopCardProps) => ReactNode;
}

/** The machine on which the user's projects, tasks and schedules run, and what it costs. */
export function ServerPage(props: ServerPageProps) {
  const { Head, env, subscription, payReturn, clearPayReturn } = props;
  const isOffer = isToBeOffered(subscription.data, env);
  return (
    <div className="page-main">
      <Head />
      <div className="cs-page">
        {isOffer ? <ServerOffer {...props} /> : <ServerView {...props} />}
      </div>
      {payReturn && (
        <PayReturnFlow
          payReturn={payReturn}
          clearPayReturn={clearPayReturn}
          subscription={subscription}
        />
      )}
    </div>
  );
}

function ServerOffer({ subscription }: ServerPageProps) {
  const t = useT();
  const navigate = useNavigate();
  const { data, reload } = subscription;
  return (
    <>
      <PageTitle title={t(texts.title)} desc={t(texts.offerLine)} />
      <PlusEmptyCard
        planId={plusStateOf(data)?.plan_id}
        preferGeo={data?.subscription?.geo}
        onActivated={() => void reload()}
        onStart={() => void navigate('/')}
      />
    </>
  );
}

function ServerView(props: ServerPageProps) {
  const { env, ready, subscription, projectCount, renderDesktopCard } = props;
  const t = useT();
  const desktop = useDesktopStatusPoll(ready);
  const { data: detail, error, reload } = subscription;
  const manage = usePlusManage(detail, reload);
  const plus = plusStateOf(detail);
  const price = plusPriceOf(detail);
  // Their rows are there from the start, or those below would move.
  const isLoading = !detail && !error;
  usePollWhile(plus?.state === 'pending', reload);
  const secrets = <Link to={settingsUrl({ paneId: 'wsvars' })}>{t(texts.workspaceSecrets)}</Link>;

  return (
    <>
      <PageTitle title={t(texts.title)} desc={t(texts.pageLine)} />
      {renderDesktopCard({
        blocked: plus?.state === 'pending' ? t(texts.blocked) : undefined,
        children: <ServerSummary {...props} desktop={desktop} />,
      })}
      <Banner tone="warning" isLasting>
        {renderWithElements(t(texts.secretsWarning), { secrets })}
      </Banner>
      <ErrorBanner
        error={error}
        format={(cause) => t(texts.subscriptionFailed, { error: uiErrorText(cause) })}
        onRetry={() => void reload()}
      />
      {plus?.state === 'past_due' && <PastDueBanner detail={detail} manage={manage} />}
      <dl className="sgroup cs-facts">
        <Fact label={t(texts.region)}>
          <RegionFacts {...props} />
        </Fact>
        <Fact label={t(texts.storage)}>{formatStorage(detail?.plan, env?.storage, t)}</Fact>
        <Fact label={t(texts.traffic)}>{formatTraffic(detail?.plan, desktop, t)}</Fact>
        {isLoading && <Fact label={t(texts.monthly)}>{UNKNOWN}</Fact>}
        {isLoading && <Fact label={t(texts.renews)}>{UNKNOWN}</Fact>}
        {price && (
          <Fact label={t(texts.monthly)}>
            {formatMoney(price.cents, price.currency)}
            {priceTag(price)}
          </Fact>
        )}
        {plus && <RenewFact detail={detail} />}
        <Fact label={t(texts.projects)}>{t(texts.nProjects, { n: projectCount ?? 0 })}</Fact>
      </dl>
      <Actions detail={detail} manage={manage} />
    </>
  );
}

const FALLBACK_MEMORY_GB = 8;
const FALLBACK_CORES = 4;

interface ServerSummaryProps extends Pick<ServerPageProps, 'ready' | 'status' | 'subscription'> {
  desktop: DesktopStatus | undefined;
}

/** What kind of server it is, and what it is doing. */
function ServerSummary({ ready, status, subscription, desktop }: ServerSummaryProps) {
  const t = useT();
  const language = useLang();
  const detail = subscription.data;
  const { os_image_label, memory_gib, vcpu } = detail?.plan ?? {};
  const spec = t(texts.spec, {
    mem: memory_gib ?? FALLBACK_MEMORY_GB,
    cpu: vcpu ?? FALLBACK_CORES,
  });
  const n = ready && !status?.pending ? (desktop?.running_tasks ?? 0) : 0;
  const plus = plusStateOf(detail);
  const end = formatMonthDay(plusPeriodEnd(detail, plus), language);

  return (
    <>
      <h2>{t(texts.linux)}</h2>
      <p>{[os_image_label, spec].filter(Boolean).join(' · ')}</p>
      {status && (
        <Status className="cs-state">
          {status.pending ? <Spinner size={12} /> : <i className={n > 0 ? 'info' : status.tone} />}
          {n > 0 ? t(texts.agentRunning, { n }) : t(status.text)}
          {n === 0 && plus?.state === 'canceled_pending' && t(texts.endsOn, { date: end })}
        </Status>
      )}
    </>
  );
}

interface PlanProps {
  detail: SubscriptionDetail | undefined;
  manage: PlusManage;
}

function PastDueBanner({ detail, manage }: PlanProps) {
  const t = useT();
  const grace = plusStateOf(detail)?.grace_until ?? detail?.subscription?.grace_until;
  const date = formatMonthDay(grace, useLang());
  const action = t(manage.stripe ? texts.updateMethodBefore : texts.contactSupportBefore);
  return (
    <Banner
      tone="danger"
      action={
        manage.stripe && (
          <Button
            variant="primary"
            size="sm"
            disabled={manage.busy === 'portal'}
            onClick={() => void manage.portal()}
          >
            {t(texts.updateMethod)}
          </Button>
        )
      }
    >
      {t(texts.pastDue, { action, date })}
    </Banner>
  );
}

function RenewFact({ detail }: Pick<PlanProps, 'detail'>) {
  const t = useT();
  const date = formatMonthDay(plusPeriodEnd(detail, plusStateOf(detail)), useLang());
  if (renewsItself(detail)) return <Fact label={t(texts.renews)}>{date}</Fact>;
  return (
    <Fact label={t(texts.ends)}>
      {date}
      {t(texts.tasksStop)}
    </Fact>
  );
}

function Actions({ detail, manage }: PlanProps) {
  const t = useT();
  const { bus } = useAppServices();
  const plus = plusStateOf(detail);
  const isEnding = detail?.subscription?.cancel_at_period_end || plus?.state === 'canceled_pending';
  const isManaged = plus !== null && manage.stripe;
  return (
    <div className="cs-acts">
      <Button
        onClick={() => {
          // An app without settings has nothing to open.
          bus.call('settings.open', { paneId: 'account', anchor: 'billing' }).catch(() => {});
        }}
      >
        {t(texts.viewBilling)}
      </Button>
      {isManaged && (
        <Button
          variant="ghost"
          busy={manage.busy === 'portal'}
          onClick={() => void manage.portal()}
        >
          {t(texts.paymentAndInvoices)}
        </Button>
      )}
      {isManaged && plus.state !== 'pending' && isEnding && (
        <Button
          variant="ghost"
          busy={manage.busy === 'resume'}
          onClick={() => void manage.resume()}
        >
          {t(texts.resumeRenewal)}
        </Button>
      )}
      {isManaged && plus.state !== 'pending' && !isEnding && (
        <Button variant="ghost" onClick={manage.cancel}>
          {t(texts.cancelRenewal)}
        </Button>
      )}
      {manage.confirmNode}
    </div>
  );
}

/** Where the server stands, the address that others see of it, and how far it is. */
function RegionFacts({ env, ready, workspace, subscription }: ServerPageProps) {
  const t = useT();
  const { data: detail } = subscription;
  const geo = usePlanGeos(detail?.plan, detail?.subscription?.geo, plusStateOf(detail) !== null);
  const latency = useGeoLatency(env?.geo, ready);
  const language = useLang();
  const regionId = env?.region ?? workspace.region ?? '';
  const region = geo.label ?? regionName(regionId, language, env?.region_display);
  return (
    <span className="facts">
      <span aria-busy={geo.loading || undefined}>
        <CountryFlag cc={geo.country} />
        {geo.loading ? '—' : region || '—'}
      </span>
      {env?.egress_ip && <EgressIp address={env.egress_ip} />}
      {latency !== null && <span>{t(texts.latency, { ms: latency })}</span>}
    </span>
  );
}

function EgressIp({ address }: { address: string }) {
  const t = useT();
  const toast = useToast();
  const { clipboard } = usePlatform();

  async function copy(): Promise<void> {
    const isCopied = await tryCopy(address, clipboard.writeText);
    if (isCopied) toast(t(texts.ipCopied));
    else toast(t(copyResultTexts.failed), { error: true });
  }

  return (
    <span>
      {t(texts.egressIp)} <code>{address}</code>
      <IconButton label={t(texts.copyIp)} icon="copy" size="sm" onClick={() => void copy()} />
    </span>
  );
}
