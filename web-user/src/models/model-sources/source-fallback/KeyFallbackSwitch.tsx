import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, InfoTip, Switch, useConfirmDialog } from '#kit/ui/index.ts';
import { balanceFallbackTexts, plusFallbackTexts, type FallbackTexts } from './fallbackTexts.ts';
import './sourceFallback.css';
import { useFallbackSwitch, type FallbackOwner } from './useFallbackSwitch.ts';

export interface KeyFallbackProps extends FallbackOwner {
  /** The user has a key of their own. Without one there is nothing to fall back from. */
  hasKey: boolean;
}

/** For services that know no order of sources: a turn whose key fails goes on with the plan's models. */
export function ManagedFallback({ config, hasKey, onChange, onReload }: KeyFallbackProps) {
  const { isOn, toggle } = useFallbackSwitch({
    stored: config.fallback_to_managed === true,
    operation: 'account.SetManagedFallback',
    texts: plusFallbackTexts,
    onChange,
    onReload,
  });
  return (
    <KeyFallback
      texts={plusFallbackTexts}
      isOn={isOn}
      hasKey={hasKey}
      onToggle={(enabled) => void toggle(enabled)}
    />
  );
}

/** As `ManagedFallback`, with the user's balance. Since that costs money, turning it on is confirmed. */
export function ByokFallbackSwitch({ config, hasKey, onChange, onReload }: KeyFallbackProps) {
  const t = useT();
  const confirmation = useConfirmDialog();
  const { isOn, change, toggle } = useFallbackSwitch({
    stored: config.byok_fallback_to_platform === true,
    operation: 'account.SetByokFallback',
    texts: balanceFallbackTexts,
    onChange,
    onReload,
  });

  function askToTurnOn(): void {
    confirmation.open({
      title: t(balanceFallbackTexts.askTitle),
      desc: t(balanceFallbackTexts.askDesc),
      confirmText: t(commonWords.turnOn),
      onConfirm: () => change(true),
    });
  }

  return (
    <>
      <KeyFallback
        texts={balanceFallbackTexts}
        isOn={isOn}
        hasKey={hasKey}
        onToggle={(enabled) => (enabled ? askToTurnOn() : void toggle(false))}
      />
      {confirmation.element}
    </>
  );
}

interface KeyFallbackViewProps {
  texts: FallbackTexts;
  isOn: boolean;
  hasKey: boolean;
  onToggle: (enabled: boolean) => void;
}

function KeyFallback({ texts, isOn, hasKey, onToggle }: KeyFallbackViewProps) {
  const t = useT();
  const isInUse = isOn && hasKey;
  const tip = t(hasKey ? (isOn ? texts.tipOn : texts.tipOff) : texts.tipNoKey);
  return (
    <span className={classNames('sf-key', !hasKey && 'is-off')}>
      <small>{t(texts.caption)}</small>
      <InfoTip label={tip}>{tip}</InfoTip>
      <Switch
        small
        label={t(texts.label)}
        checked={isInUse}
        disabled={!hasKey}
        onChange={onToggle}
      />
    </span>
  );
}
