/*
 * Lets the user pick an effort level on a range input whose positions are indexes into levels.
 * Changes go through select, which passes them on at once unless they would newly turn on ultra.
 * That step needs an answer in UltraConfirm first: straight away for the keyboard, but only on
 * release for a drag. The chosen value lives with the parent, and only the open question and the
 * running drag are kept here.
 */
import type { EffortLevel } from '@qd/contracts/common.ts';
import type { Model } from '@qd/contracts/models.ts';
import { useRef, useState, type CSSProperties } from 'react';
import { useShowToast } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Badge, classNames, IconButton } from '#kit/ui/index.ts';
import { defaultEffort, effortLabel, effortLevels, effortTexts } from '../effortLevels.ts';
import { rememberUltraSkip, ultraSkipped } from '../ultraSkip.ts';
import type { EffortPickerProps } from './EffortPicker.tsx';
import { effortControlTexts as texts } from './effortTexts.ts';
import { UltraConfirm } from './UltraConfirm.tsx';

export interface EffortSliderProps extends Pick<
  EffortPickerProps,
  'onChange' | 'taskKey' | 'isOnSubscription'
> {
  model: Model;
  levels: readonly EffortLevel[];
  /**
   * Must be one of levels, or its index would be -1. EffortPicker sees to that.
   */
  value: EffortLevel;
  /** Told when a question stands in front of the slider, and when it is answered. */
  onAsk: (isAsking: boolean) => void;
}

/** The levels on a line. The costly last one is taken only after a question. */
export function EffortSlider(props: EffortSliderProps) {
  const { levels, value, model, taskKey, onChange, onAsk } = props;
  const usual = defaultEffort(model);
  const t = useT();
  const showToast = useShowToast();
  const [isAsking, setIsAsking] = useState(false);
  // While the pointer drags the thumb: whether to ask when it lets go.
  const drag = useRef<{ mustAsk: boolean }>(undefined);
  // Positions are shares of this number. With medium, high and ultra it is 2, so high at index 1
  // sits at 0.5. A single level gives 0, and the checks below then avoid dividing by zero.
  const last = levels.length - 1;
  const index = levels.indexOf(value);
  const label = t(effortLabel(value, 'codex', model.name));
  const word = t(effortTexts.effortWord);

  // Both sides must change together: the local state shows the dialog, and onAsk makes
  // EffortPicker hold its popover while the dialog is open.
  function ask(isOpen: boolean): void {
    setIsAsking(isOpen);
    onAsk(isOpen);
  }

  function select(level: EffortLevel): void {
    // No question comes up when ultra is already on or the user has waived it for this task.
    const needsAnswer = level === 'ultra' && value !== 'ultra' && !ultraSkipped(taskKey);
    // Set anew on each change, so dragging onto ultra and back before letting go asks nothing.
    if (drag.current) drag.current.mustAsk = needsAnswer;
    if (!needsAnswer) {
      if (level !== value) onChange(level);
      return;
    }
    if (!drag.current) return ask(true);
    // The thumb waits below it.
    const below = levels[last - 1];
    // From medium, a drag onto ultra in medium, high, ultra reports high. If high is already the
    // value, nothing is reported.
    if (below && below !== value) onChange(below);
  }

  // Also runs when the pointer is cancelled. The drag is cleared first, so later keyboard changes
  // aren't taken for part of it.
  function endDrag(): void {
    const mustAsk = drag.current?.mustAsk;
    drag.current = undefined;
    if (mustAsk) ask(true);
  }

  // The only way from the question to ultra; cancelling just closes it and leaves the value as it
  // was.
  function confirm(skipsNext: boolean): void {
    if (skipsNext) rememberUltraSkip(taskKey);
    ask(false);
    onChange('ultra');
    showToast(t(texts.ultraOn));
  }

  // The model's default can be missing from the line, since the codex style leaves out max, for
  // example.
  const reset = levels.find((level) => level === usual) ?? resetLevel(levels);
  return (
    <>
      <div className="effort-now">
        <div>
          <b className={classNames(value === 'ultra' && 'effort-ultra')}>{label}</b>
          {value === usual && <Badge>{t(texts.recommended)}</Badge>}
          <small>{model.display_name || model.name}</small>
        </div>
        <IconButton icon="reset" label={t(texts.reset)} onClick={() => onChange(reset)} />
      </div>
      <div
        className="effort-track"
        style={{ '--part': last > 0 ? index / last : 0 } as CSSProperties}
      >
        <span className="effort-fill" />
        {levels.map((level, place) => (
          <i
            key={level}
            className={classNames(place <= index && 'is-on')}
            style={{ '--part': last > 0 ? place / last : 0 } as CSSProperties}
          />
        ))}
        <input
          type="range"
          data-autofocus
          min={0}
          max={last}
          step={1}
          value={index}
          aria-label={word}
          aria-valuetext={label}
          onPointerDown={() => (drag.current = { mustAsk: false })}
          onPointerUp={endDrag}
          onPointerCancel={endDrag}
          onChange={(event) => select(levels[Number(event.target.value)]!)}
        />
      </div>
      <p className="effort-hint">{t(effortLevels[value].hint)}</p>
      {isAsking && (
        <UltraConfirm
          isOnSubscription={props.isOnSubscription}
          onCancel={() => ask(false)}
          onConfirm={confirm}
        />
      )}
    </>
  );
}

/** For a model without a default of its own. */
function resetLevel(levels: readonly EffortLevel[]): EffortLevel {
  // Without medium it takes the middle, the lower one of an even count: four levels give floor(3 /
  // 2) = 1, the second.
  return levels.includes('medium') ? 'medium' : levels[Math.floor((levels.length - 1) / 2)]!;
}
