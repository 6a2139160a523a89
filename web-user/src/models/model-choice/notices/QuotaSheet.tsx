/*
 * Shows the dialog for a session whose subscription allowance has run out and carries out what the
 * user picks there. The paused account is derived from the session and matched against the model
 * configuration, which yields the accounts of the same provider that can take over; the first of
 * them is preselected. Switching accounts and turning on automatic switching both run through one
 * helper that tracks the busy button and the failure text. A successful switch dismisses the
 * sheet, while a failed one leaves it open with the reason, so the user can try again.
 */
import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ModelConfig, SubscriptionAccount } from '@qd/contracts/models.ts';
import type { SwitchModelRequest } from '@qd/contracts/modelSwitch.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { useHarnessChoices } from '#app/accounts/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { hasSettingsPane, useSettingsPanes } from '#app/settings-bridge/index.ts';
import { useShowToast } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, CardChoices, Dialog, Icon } from '#kit/ui/index.ts';
import { openAccountSettings } from '../accounts/index.ts';
import { providerName, sameInBoth, subscriptionName } from '../sourceNames.ts';
import { switchModelRequest } from '../switchRequests.ts';
import './notices.css';
import { pausedTexts as texts } from './noticeTexts.ts';
import {
  accountDetailLine,
  pausedAccount,
  pausedWindow,
  quotaDescription,
  sameProviderAccounts,
} from './quota.ts';

export interface QuotaSheetProps {
  session: Session;
  config: ModelConfig;
  onSwitch: (request: SwitchModelRequest) => Promise<void>;
  onDismiss: () => void;
  onChooseModel: () => void;
}

/** A subscription is used up: go on with another account of the user, or with another model. */
export function QuotaSheet(props: QuotaSheetProps) {
  const { session, config, onSwitch, onDismiss, onChooseModel } = props;
  const t = useT();
  const { bus, account: accountData } = useAppServices();
  // Without an `account` pane in the settings there is nowhere to send the user, so the button for
  // adding an account is left out.
  const canAddAccount = hasSettingsPane(useSettingsPanes(), 'account');
  const showToast = useShowToast();
  // Holds just what the user clicked. It stays undefined until then, and the account in effect is
  // worked out below on every render.
  const [chosenId, setChosenId] = useState<string>();
  // Names the action under way rather than a plain flag, so that the spinner appears on the button
  // that was pressed.
  const [working, setWorking] = useState<'switch' | 'automatic'>();
  const [failure, setFailure] = useState<string>();
  // React calls `serviceNow` for the initial state and then keeps the value, so the remaining time
  // in the text is measured from when the sheet opened and doesn't change with each render.
  const [openedAt] = useState(serviceNow);

  const paused = pausedAccount(session);
  const provider = paused.provider ? sameInBoth(providerName(paused.provider)) : texts.subscription;
  const { current, others } = sameProviderAccounts(paused, config);
  // An id that is no longer among the others, for example because that account got disconnected
  // meanwhile, falls back to the first one. With no others at all this is undefined, and the sheet
  // offers to add an account instead.
  const chosen = others.find(({ account_id }) => account_id === chosenId) ?? others[0];
  // The session itself knows better, where it tells.
  const choices = useHarnessChoices(session.pause_detail ? undefined : session.harness);
  // Until the choices have arrived the list is empty. A session without its own pause detail is
  // then described without window or time, and the text fills in later.
  const window = pausedWindow(session, choices?.groups ?? [], openedAt);
  // The title speaks of the provider, the description of the account itself. If that account is no
  // longer in the configuration, the provider's name has to do for both.
  const name = current ? sameInBoth(subscriptionName(current)) : provider;

  // Runs one action and turns its rejection into the banner text, so the returned promise doesn't
  // reject for a failing `run` and callers may drop it with `void`. An earlier failure is cleared
  // first, so a retry doesn't show the old reason.
  async function work(kind: 'switch' | 'automatic', failed: TextPair, run: () => Promise<unknown>) {
    setFailure(undefined);
    setWorking(kind);
    try {
      await run();
    } catch (error) {
      setFailure(t(failed, { reason: uiErrorText(error) }));
    } finally {
      setWorking(undefined);
    }
  }

  const continueWith = (account: SubscriptionAccount, model: string) =>
    work('switch', texts.switchFailed, async () => {
      const { provider: accountProvider, account_id: ref } = account;
      // `as const` keeps the source as a literal type instead of widening it to string.
      const pick = { source: 'user_subscription', provider: accountProvider, ref } as const;
      // Must be awaited before the lines below: a refusal throws here, which skips both the
      // dismissal and the success toast.
      await onSwitch(switchModelRequest(session, { model, ...pick }));
      onDismiss();
      showToast(t(texts.switched, { name: subscriptionName(account) }));
    });

  const switchAutomatically = () =>
    work('automatic', texts.automaticFailed, async () => {
      // The sheet stays open afterwards, since the setting is for later pauses and this one still
      // needs a choice.
      await accountData.setAutoSourceFallback(true);
      showToast(t(texts.automaticOn));
    });

  function addAccount(): void {
    onDismiss();
    openAccountSettings(bus, 'models');
  }

  // A local constant lets the click handler narrow the type. Without a model there is nothing to
  // carry over to the other account, so the button is disabled.
  const { model } = session;
  return (
    <Dialog
      title={t(texts.limitTitle, { name: t(provider) })}
      titleBadge={<Icon name="timer" className="paused-icon" />}
      desc={t(quotaDescription(name, window))}
      className="paused"
      width={480}
      closable
      byItself
      onClose={onDismiss}
      footer={
        <>
          <Button variant="ghost" onClick={onDismiss}>
            {t(texts.later)}
          </Button>
          <span className="sp" />
          <Button onClick={onChooseModel}>{t(texts.otherModel)}</Button>
          {chosen ? (
            <Button
              variant="primary"
              busy={working === 'switch'}
              disabled={!model}
              onClick={() => model && void continueWith(chosen, model)}
            >
              {t(texts.thisAccount)}
            </Button>
          ) : (
            canAddAccount && (
              <Button variant="primary" onClick={addAccount}>
                {t(texts.addAccount)}
              </Button>
            )
          )}
        </>
      }
    >
      {chosen ? (
        <CardChoices
          label={t(texts.accounts)}
          options={others.map((account) => ({
            value: account.account_id,
            title: subscriptionName(account),
            desc: accountDetailLine(t(provider), account),
          }))}
          value={chosen.account_id}
          onChange={setChosenId}
        />
      ) : (
        <p className="paused-note">{t(texts.noAccounts, { name: t(provider) })}</p>
      )}
      {config.auto_source_fallback === false && (
        <Button
          variant="plain"
          size="sm"
          className="paused-automatic"
          data-tip={t(texts.automaticTip)}
          busy={working === 'automatic'}
          onClick={() => void switchAutomatically()}
        >
          {t(texts.automatic)}
        </Button>
      )}
      {failure && <Banner tone="danger">{failure}</Banner>}
    </Dialog>
  );
}
