import type { Model } from '@qd/contracts/models.ts';
import { useRef } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { Button, Menu, MenuSection } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import type { ModelSourceRef } from '../source.ts';
import { AssistantChoices } from './AssistantChoices.tsx';
import './assistantModel.css';
import type { AssistantLabel } from './assistantView.ts';
import { assistantName, shortModelName } from './modelNames.ts';
import { useAssistantModel, type AssistantChanged } from './useAssistantModel.ts';

export interface AssistantModelProps {
  target: ModelSourceRef;
  /** With the new configuration where the service answered with it; else the owner loads it. */
  onChanged: AssistantChanged;
}

/** In the row of a source: which model does its background work. A press changes it. */
export function AssistantModel({ target, onChanged }: AssistantModelProps) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const { view, choices, close, isLoading, isSaving, toggle, choose } = useAssistantModel(
    target,
    onChanged,
  );
  const name = labelText(view.label, target, t);
  const words = t(modelsTexts.assistantIs, { name });

  // Keys of older services can't be told apart, so nothing of them can be changed.
  if (target.kind === 'byok' && !target.key.byok_id) return <small>{words}</small>;

  return (
    <>
      <Button
        ref={button}
        variant="bare"
        className="am"
        // The menu opens a moment after the press, too late to take the tip away by itself.
        data-tip={isLoading || choices ? undefined : t(modelsTexts.changeAssistant)}
        aria-haspopup="menu"
        aria-busy={isLoading || isSaving || undefined}
        onClick={({ detail }) => toggle(detail === 0)}
      >
        {words}
      </Button>
      <Menu
        open={choices !== undefined}
        onClose={close}
        anchor={button}
        label={t(modelsTexts.assistantMenu)}
        align="end"
        autoFocus={choices?.isByKey}
        className="am-models"
      >
        {choices?.failure ? (
          <>
            <MenuSection head>{t(modelsTexts.assistant)}</MenuSection>
            <div className="am-err" role="alert">
              {choices.failure}
            </div>
          </>
        ) : (
          <AssistantChoices
            models={withCurrent(choices?.models ?? [], target.current)}
            value={target.current}
            defaultModel={view.defaultModel}
            disabled={isSaving}
            onPick={(model) => void choose(model)}
          />
        )}
      </Menu>
    </>
  );
}

/** What was chosen once stays in the list, whatever the source offers today. */
function withCurrent(models: readonly Model[], current: string | undefined): readonly Model[] {
  if (!current || models.some(({ name }) => name === current)) return models;
  return [{ name: current }, ...models];
}

function labelText(label: AssistantLabel, { kind }: ModelSourceRef, t: Translate): string {
  switch (label.kind) {
    case 'set':
    case 'auto':
      return assistantName(label.model, kind === 'subscription' ? shortModelName : undefined);
    case 'noKeyModels':
      return t(modelsTexts.assistantNoKeyModels);
    case 'noModels':
      return t(modelsTexts.assistantNoModels);
    case 'unknown':
      return t(commonWords.auto);
  }
}
