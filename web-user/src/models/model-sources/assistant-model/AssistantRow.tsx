import type { Model } from '@qd/contracts/models.ts';
import { useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Button, InfoTip, Menu, VendorIcon } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import { AssistantChoices } from './AssistantChoices.tsx';
import './assistantModel.css';
import { assistantName } from './modelNames.ts';

export interface AssistantRowProps {
  /** What there is to choose from. */
  options: readonly Model[];
  /** The id of the chosen model. */
  value?: string;
  defaultModel?: string;
  /** Stands in place of the model until there is one. */
  placeholder: string;
  /** Makes names short where the provider is clear. */
  shorten?: (displayName: string) => string;
  disabled?: boolean;
  onPick: (model: string) => void;
}

/** In the dialog that adds a source: which model does its background work. */
export function AssistantRow({
  options,
  value,
  defaultModel,
  placeholder,
  shorten,
  disabled = false,
  onPick,
}: AssistantRowProps) {
  const t = useT();
  const [isOpen, setIsOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const model = value ? (options.find(({ name }) => name === value) ?? { name: value }) : undefined;

  return (
    <div className="ar-am">
      <span>{t(modelsTexts.assistant)}</span>
      <InfoTip label={t(modelsTexts.aboutAssistant)}>{t(modelsTexts.assistantInfo)}</InfoTip>
      {model ? (
        <span className="v">
          {model.vendor && <VendorIcon vendor={model.vendor} size={14} />}
          <span className="cut">{assistantName(model, shorten)}</span>
        </span>
      ) : (
        <span className="v is-empty">{placeholder}</span>
      )}
      <Button
        ref={button}
        variant="ghost"
        size="sm"
        aria-label={t(modelsTexts.changeAssistant)}
        aria-haspopup="menu"
        disabled={disabled || !model || options.length === 0}
        onClick={() => setIsOpen(!isOpen)}
      >
        {t(modelsTexts.change)}
      </Button>
      <Menu
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={button}
        label={t(modelsTexts.assistantMenu)}
        align="end"
        className="am-models"
      >
        <AssistantChoices
          models={options}
          value={value}
          defaultModel={defaultModel}
          onPick={onPick}
        />
      </Menu>
    </div>
  );
}
