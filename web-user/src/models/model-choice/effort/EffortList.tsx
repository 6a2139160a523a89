/*
 * Shows the effort levels as a menu of radio items, with an optional Ultracode switch below.
 * EffortPicker opens it in a popover for the claude style only, which is why the labels are asked
 * for in that style. Choosing a level reports it and closes the popover, while turning the switch
 * leaves the popover open. Nothing is kept here: the level and the switch both come from the
 * props.
 */
import type { EffortLevel } from '@qd/contracts/common.ts';
import type { Model } from '@qd/contracts/models.ts';
import { useId, useRef, type KeyboardEvent } from 'react';
import { useT } from '#kit/text/useT.ts';
import {
  Badge,
  Icon,
  itemByKey,
  MenuItem,
  menuItemsOf,
  Switch,
  useGlideHighlight,
} from '#kit/ui/index.ts';
import { defaultEffort, effortLabel, effortTexts } from '../effortLevels.ts';
import { ultracodeTexts, type UltracodeSwitchState } from '../ultracode.ts';
import type { EffortPickerProps } from './EffortPicker.tsx';
import { effortControlTexts as texts } from './effortTexts.ts';

export interface EffortListProps extends Pick<EffortPickerProps, 'onChange' | 'ultracode'> {
  model: Model;
  levels: readonly EffortLevel[];
  /**
   * EffortPicker passes a member of levels, taking the last one when the real value isn't listed,
   * so one item is checked and gets the initial focus mark.
   */
  value: EffortLevel;
  onClose: () => void;
}

/** The levels one below the other, and the switch to split the task. */
export function EffortList(props: EffortListProps) {
  const { levels, value, model, ultracode, onChange, onClose } = props;
  // Marks the recommended level, which may differ from the checked one. If it isn't among the
  // levels, no badge shows.
  const usual = defaultEffort(model);
  const t = useT();
  const menu = useRef<HTMLDivElement>(null);
  useGlideHighlight(menu);

  // Moves the focus only; a level is taken when its item is selected.
  function moveByKey(event: KeyboardEvent): void {
    const target = itemByKey(event.key, menuItemsOf(menu.current));
    // Keys that lead to no item keep their normal effect. For the others the default is prevented,
    // or the arrows could scroll as well.
    if (!target) return;
    event.preventDefault();
    target.focus();
  }

  return (
    <>
      <p className="effort-head">{t(effortTexts.effListHead)}</p>
      <div
        ref={menu}
        role="menu"
        tabIndex={-1}
        aria-label={t(effortTexts.listTitle)}
        className="effort-levels"
        onKeyDown={moveByKey}
      >
        <span className="qd-gl" aria-hidden />
        {levels.map((level) => (
          <MenuItem
            key={level}
            role="menuitemradio"
            aria-checked={level === value}
            data-autofocus={level === value || undefined}
            data-tip={level === 'max' ? t(effortTexts.effMaxTip) : undefined}
            meta={level === value ? <Icon name="check" /> : undefined}
            onSelect={() => {
              // Closing follows even when the checked level is chosen again.
              onChange(level);
              onClose();
            }}
          >
            {t(effortLabel(level, 'claude', model.name))}
            {level === usual && <Badge>{t(texts.recommended)}</Badge>}
            {level === 'max' && <Icon name="info" size={14} />}
          </MenuItem>
        ))}
      </div>
      {ultracode && <UltracodeRow {...ultracode} />}
    </>
  );
}

/**
 * While blocked is set, the switch shows off and is disabled even if on is still true, so the
 * user's wish can return once the block is gone. The blocking reason appears below and describes
 * the switch to screen readers through the shared id.
 */
function UltracodeRow({ on, onChange, cost, blocked }: UltracodeSwitchState) {
  const t = useT();
  const reason = useId();
  return (
    <div className="effort-uc">
      <span data-tip={t(ultracodeTexts.tip)} data-tip-sub={t(cost)}>
        Ultracode
      </span>
      <Switch
        small
        label="Ultracode"
        checked={on && !blocked}
        disabled={blocked !== undefined}
        aria-describedby={blocked && reason}
        onChange={() => onChange(!on)}
      />
      {blocked && <small id={reason}>{t(blocked)}</small>}
    </div>
  );
}
