import type { EffortLevel } from '@qd/contracts/common.ts';
import { useT } from '#kit/text/useT.ts';
import { harnessDisplayName, Icon, ModelChip } from '#kit/ui/index.ts';
import { modelEfforts } from '../effortLevels.ts';
import { modelMenuTexts } from '../menu/index.ts';
import { defaultModelText } from '../sourceNames.ts';
import { useHarnessModelSections } from '../useHarnessModels.ts';
import { FixedEffort } from './FixedEffort.tsx';
import './switch.css';
import { switchTexts as texts } from './switchTexts.ts';

export interface ModelDisplayProps {
  harness: string;
  /** Its id or its name. Without one the task runs on the default model. */
  model?: string;
  effort?: EffortLevel;
}

/** With what a task runs that can't be changed any more. */
export function ModelDisplay({ harness, model: name, effort }: ModelDisplayProps) {
  const t = useT();
  const { models = [], nameOf } = useHarnessModelSections(harness, { withChoices: false });
  const model = models.find((known) => name && [known.name, known.display_name].includes(name));
  const label = model?.display_name || (name && (nameOf(name) ?? name)) || t(defaultModelText);
  const hasEffort = effort && (!model || modelEfforts(model).length > 1);
  const tip = t(texts.allFixed);
  return (
    <>
      <span
        role="group"
        className="qd-chip is-fixed"
        aria-label={t(modelMenuTexts.button, { v: `${harnessDisplayName(harness)} · ${label}` })}
        data-tip={tip}
      >
        <ModelChip
          harness={harness}
          vendor={model?.vendor}
          label={label}
          tail={<Icon name="lock" size={12} />}
        />
      </span>
      {hasEffort && (
        <FixedEffort
          harness={harness}
          model={name}
          effort={effort}
          tip={tip}
          tail={<Icon name="lock" size={12} />}
        />
      )}
    </>
  );
}
