import { useState } from 'react';
import { BillingHistory } from '#account/billing-history/index.ts';
import { accountTexts as texts } from '#account/accountTexts.ts';
import { DBIP_ATTRIBUTION, plusIsOff } from '#account/plus/index.ts';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { PageTitle } from '#kit/ui/index.ts';
import {
  ModelsSection,
  SystemTaskModelsSection,
  type ModelsSectionProps,
} from '#models/model-sources/index.ts';
import './account.css';
import { AccountPlusSlot } from './AccountPlusSlot.tsx';
import { DeleteDataSection } from './DeleteDataSection.tsx';
import { ProfileRow } from './ProfileRow.tsx';

export interface AccountPaneProps extends Pick<ModelsSectionProps, 'editByok' | 'onEditByokDone'> {
  /** The id of a part to bring into view. */
  scrollTo?: string | undefined;
}

/**
 * Who the user is, what they pay, and how they leave. Each part shows as soon as it is known; the
 * user's name waits for nothing.
 */
export function AccountPane({ scrollTo, ...link }: AccountPaneProps) {
  const t = useT();
  const { call } = useSettingsEnv();
  const { plan } = useWorkspace();
  const [revision, setRevision] = useState(0);
  // The plan may be bought in another window while the page stays open.
  const subscription = useAsyncData(
    () => call('billing.GetSubscription', {}),
    [call],
    [plan.summary],
  );
  const { data: plans } = useAsyncData(() => call('billing.ListPlans', {}), [call]);

  async function reloadPlan(): Promise<void> {
    // What the rest of the app offers depends on the plan as well.
    await Promise.all([subscription.reload(), plan.reload()]);
  }

  return (
    <>
      <PageTitle title={t(texts.title)} />
      <ProfileRow />
      <AccountPlusSlot sub={{ ...subscription, reload: reloadPlan }} plans={plans} />
      <ModelsSection
        {...link}
        locked={plusIsOff(subscription.data)}
        onChanged={() => setRevision((count) => count + 1)}
      />
      <SystemTaskModelsSection revision={revision} />
      <BillingHistory plans={plans?.plans} paidFor={plan.summary} {...(scrollTo && { scrollTo })} />
      <DeleteDataSection />
      <p className="sp-credit">
        {t(texts.geoCredit)}
        <ExternalLink href={DBIP_ATTRIBUTION.href}>{DBIP_ATTRIBUTION.text}</ExternalLink>
      </p>
    </>
  );
}
