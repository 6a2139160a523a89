import type { EffortLevel } from '@qd/contracts/common.ts';
import type { Model } from '@qd/contracts/models.ts';
import { useRef, useState, type ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon, Popover } from '#kit/ui/index.ts';
import { EffortLabel } from '../EffortLabel.tsx';
import {
  defaultEffort,
  effortControlTitle,
  effortLabel,
  effortsForStyle,
  effortStyle,
  effortTexts,
  hasEffortChoice,
  modelEfforts,
  validEffort,
  type EffortStyle,
} from '../effortLevels.ts';
import type { UltracodeSwitchState } from '../ultracode.ts';
import './effort.css';
import { EffortList } from './EffortList.tsx';
import { EffortSlider } from './EffortSlider.tsx';

export interface EffortPickerProps {
  harness: string;
  /** The record of the model that runs. */
  model?: Model;
  /** What is chosen. Where the model doesn't offer it, its default shows. */
  effort?: EffortLevel;
  onChange: (effort: EffortLevel) => void;
  /** Under which it is remembered that the user wants no more questions about Ultra. */
  taskKey?: string;
  /** Without it there is no switch. */
  ultracode?: UltracodeSwitchState;
  /** The task runs on a subscription of the user. */
  isOnSubscription?: boolean;
  /** Takes its place where there is nothing to choose. */
  fixed?: ReactNode;
}

/** How long the model thinks: a chip with a list or a slider, where there is something to choose. */
export function EffortPicker(props: EffortPickerProps) {
  const { harness, model } = props;
  const style = effortStyle(model?.name, harness);
  const efforts = modelEfforts(model);
  if (!model || !hasEffortChoice(efforts, style, harness)) return props.fixed ?? null;
  const value = validEffort(props.effort, model) ?? defaultEffort(model)!;
  const levels = effortsForStyle(efforts, style, harness);
  return <EffortChip {...props} model={model} style={style} levels={levels} value={value} />;
}

interface EffortChipProps extends EffortPickerProps {
  model: Model;
  style: EffortStyle;
  levels: readonly EffortLevel[];
  value: EffortLevel;
}

function EffortChip(props: EffortChipProps) {
  const { model, style, levels, value, ultracode } = props;
  const t = useT();
  const chip = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [isHeld, setIsHeld] = useState(false);
  const current = levels.includes(value) ? value : levels.at(-1)!;
  const title = t(effortControlTitle(style));
  const label = t(effortLabel(value, style, model.name));

  function close(): void {
    setIsOpen(false);
    setIsHeld(false);
  }

  return (
    <>
      <button
        ref={chip}
        type="button"
        className="qd-chip effort-chip"
        aria-label={t(effortTexts.effortAria, { title, label })}
        aria-haspopup="dialog"
        data-kb-open="effort"
        onClick={() => (isOpen ? close() : setIsOpen(true))}
      >
        <EffortLabel
          effort={value}
          style={style}
          model={model.name}
          hasUltracode={ultracode?.on && !ultracode.blocked}
          tail={<Icon name="chev-down" size={12} />}
        />
      </button>
      <Popover
        open={isOpen}
        onClose={close}
        anchor={chip}
        label={title}
        side="up"
        align="end"
        isHeld={isHeld}
        className={style === 'claude' ? 'effort-list' : 'effort-slider'}
      >
        {style === 'claude' ? (
          <EffortList {...props} value={current} onClose={close} />
        ) : (
          <EffortSlider {...props} value={current} onAsk={setIsHeld} />
        )}
      </Popover>
    </>
  );
}
