import type { Model } from '@qd/contracts/models.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, MenuItem, MenuSection, VendorIcon } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';

export interface AssistantChoicesProps {
  models: readonly Model[];
  /** The id of the chosen model. */
  value?: string;
  defaultModel?: string;
  disabled?: boolean;
  onPick: (model: string) => void;
}

/** The items of a menu from which a source's model for background work is chosen. */
export function AssistantChoices({
  models,
  value,
  defaultModel,
  disabled,
  onPick,
}: AssistantChoicesProps) {
  const t = useT();
  return (
    <>
      <MenuSection head>{t(modelsTexts.assistant)}</MenuSection>
      {models.length === 0 && <MenuItem aria-disabled>{t(modelsTexts.noChoices)}</MenuItem>}
      {models.map(({ name, display_name, vendor }) => (
        <MenuItem
          key={name}
          role="menuitemradio"
          aria-checked={name === value}
          aria-disabled={disabled || undefined}
          icon={vendor && <VendorIcon vendor={vendor} />}
          meta={
            (name === defaultModel || name === value) && (
              <>
                {name === defaultModel && t(commonWords.default)}
                {name === value && <Icon name="check" />}
              </>
            )
          }
          onSelect={() => onPick(name)}
        >
          {display_name || name}
        </MenuItem>
      ))}
    </>
  );
}
