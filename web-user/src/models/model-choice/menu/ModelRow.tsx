import type { Model } from '@qd/contracts/models.ts';
import { memo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, MenuItem, VendorIcon } from '#kit/ui/index.ts';
import type { SourcePick } from '../choice.ts';
import { modelUnavailability } from '../modelUnavailability.ts';

export interface ModelRowProps {
  model: Model;
  /** The source that runs it. */
  pick?: SourcePick;
  /** The agent that can, when the current one can't. */
  fix?: string;
  /** In place of the model's own name. */
  label?: string;
  tip?: string;
  withIcon?: boolean;
  isChecked?: boolean;
  isDimmed?: boolean;
  disabled?: boolean;
  onPick: PickModel;
}

/** Takes a model, on a source and with another agent where that is given. */
export type PickModel = (model: Model, pick?: SourcePick, fix?: string) => void;

/** A model in the menu. A long list draws only the rows again that have changed. */
export const ModelRow = memo(function ModelRow(props: ModelRowProps) {
  const { model, pick, fix, label, tip, withIcon, isChecked = false, onPick } = props;
  const t = useT();
  const unavailability = modelUnavailability(model);
  const isDimmed = props.isDimmed || unavailability !== null;
  return (
    <MenuItem
      role="menuitemradio"
      aria-checked={isChecked}
      aria-disabled={props.disabled || unavailability !== null || undefined}
      data-tip={unavailability ? t(unavailability.long) : tip}
      className={classNames('model-row', isDimmed && 'is-dim')}
      icon={withIcon && <VendorIcon vendor={model.vendor || 'other'} />}
      meta={
        unavailability ? t(unavailability.short) : isChecked ? <Icon name="check" /> : undefined
      }
      onSelect={() => onPick(model, pick, fix)}
    >
      {label ?? (model.display_name || model.name)}
    </MenuItem>
  );
});
