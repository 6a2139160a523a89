/*
 * Shows the settings row for switching sources automatically and keeps its switch in step with the
 * service. The stored setting comes in with the configuration, `useFallbackSwitch` lays the user's
 * unanswered choice over it, and `useFallbackOrder` supplies the order for each harness. Turning
 * on passes through a confirmation first, while turning off takes effect directly.
 */
import type { FallbackStep } from '@qd/contracts/models.ts';
import { Fragment } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import {
  harnessDisplayName,
  InfoTip,
  SettingsRow,
  Switch,
  useConfirmDialog,
} from '#kit/ui/index.ts';
import { sourceFallbackTexts as texts } from './fallbackTexts.ts';
import './sourceFallback.css';
import { useFallbackOrder } from './useFallbackOrder.ts';
import { useFallbackSwitch, type FallbackOwner } from './useFallbackSwitch.ts';

/** Lets the service take the next source by itself, and says in which order. */
export function SourceFallbackRow({ config, onChange, onReload }: FallbackOwner) {
  const t = useT();
  const confirmation = useConfirmDialog();
  const stored = config.auto_source_fallback === true;
  // Takes `stored` and not `isOn`, so the orders are loaded only once the configuration says the
  // setting is on. Until they arrive the row shows the general rule.
  const orders = useFallbackOrder(stored, config);
  const { isOn, change, toggle } = useFallbackSwitch({
    stored,
    operation: 'account.SetAutoSourceFallback',
    texts,
    onChange,
    onReload,
  });
  const tip = t(isOn ? texts.tipOn : texts.tipOff);

  function askToTurnOn(): void {
    confirmation.open({
      title: t(texts.askTitle),
      desc: t(texts.askDesc, { order: t(texts.rule) }),
      confirmText: t(commonWords.turnOn),
      // Uses `change`, whose promise rejects on failure, so the dialog is handed the outcome.
      // `toggle` would catch the error and resolve as if all had gone well.
      onConfirm: () => change(true),
    });
  }

  return (
    <>
      <SettingsRow
        className="sf-row"
        title={
          <>
            {t(texts.title)} <InfoTip label={tip}>{tip}</InfoTip>
          </>
        }
        sub={
          isOn && orders.length > 0
            ? orders.map(({ harness, steps }, index) => (
                <Fragment key={harness}>
                  {index > 0 && <br />}
                  {t(texts.harnessOrder, {
                    h: harnessDisplayName(harness),
                    order: steps.map((step) => stepLabel(step, t)).join(' → '),
                  })}
                </Fragment>
              ))
            : t(texts.fixedOrder, { rule: t(texts.rule) })
        }
      >
        <Switch
          label={t(texts.title)}
          checked={isOn}
          onChange={(enabled) => (enabled ? askToTurnOn() : void toggle(false))}
        />
      </SettingsRow>
      {confirmation.element}
    </>
  );
}

/**
 * The step's own label wins. An empty or absent one falls back to the group, and any group other
 * than `subscription` and `byok` reads as Plus.
 */
function stepLabel({ label, group }: FallbackStep, t: Translate): string {
  if (label) return label;
  if (group === 'subscription') return t(texts.subscription);
  return group === 'byok' ? 'BYOK' : 'Plus';
}
