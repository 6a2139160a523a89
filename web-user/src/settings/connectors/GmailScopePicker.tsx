/*
 * Lets the user choose what Gmail may be used for, before the authorization page opens. The dialog
 * keeps no state: the caller holds the choice and decides when to close. The helpers turn a
 * grant's tier into one of the two choices and into its title.
 */
import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions, Icon, RadioChoices } from '#kit/ui/index.ts';
import { connectorsTexts as texts } from './connectorsTexts.ts';

/** What Gmail may be used for. */
export type GmailTier = 'read_send' | 'send_only';

/**
 * The choices appear in this order, and the values are what the caller sends as scope_tier.
 */
const GMAIL_SCOPE_TIERS = [
  { value: 'read_send', title: texts.readAndSend, desc: texts.readAndSendDesc },
  { value: 'send_only', title: texts.sendOnly, desc: texts.sendOnlyDesc },
] as const;

/**
 * Whatever isn't send_only counts as read_send, so a missing tier gives read_send too.
 */
export function gmailTier(tier: ConnectorGrant['scope_tier']): GmailTier {
  return tier === 'send_only' ? 'send_only' : 'read_send';
}

export function gmailTierTitle(tier: GmailTier) {
  return tier === 'send_only' ? texts.sendOnly : texts.readAndSend;
}

export interface GmailScopePickerProps {
  /** The account is connected already. */
  isChange: boolean;
  /**
   * The choice in view, held by the caller. It moves only if onChange leads to a new value here.
   */
  tier: GmailTier;
  onChange: (tier: GmailTier) => void;
  /** The account has just this. */
  isUnchanged: boolean;
  isStarting: boolean;
  onAuthorize: () => void;
  onClose: () => void;
}

export function GmailScopePicker(props: GmailScopePickerProps) {
  // With isUnchanged the authorize button is disabled, as there is nothing new to ask Google for.
  // Cancel still works.
  const { isChange, tier, onChange, isUnchanged, isStarting, onAuthorize, onClose } = props;
  const t = useT();
  return (
    <Dialog
      title={t(isChange ? texts.changeGmail : texts.connectGmail)}
      onClose={onClose}
      footer={
        <DialogActions onCancel={onClose}>
          <Button variant="primary" busy={isStarting} disabled={isUnchanged} onClick={onAuthorize}>
            {t(texts.authorize)}
          </Button>
        </DialogActions>
      }
    >
      <RadioChoices
        label={t(texts.gmailAccess)}
        name="gmail-access"
        options={GMAIL_SCOPE_TIERS.map(({ value, title, desc }) => ({
          value,
          title: t(title),
          desc: t(desc),
        }))}
        value={tier}
        onChange={onChange}
      />
      <p className="cn-note">
        <Icon name="shield" size={14} />
        {t(texts.alwaysAsks)}
      </p>
    </Dialog>
  );
}
