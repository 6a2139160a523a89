import { useRef, useState, type ComponentType } from 'react';
import { languageCode, LANGUAGES } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon } from '#kit/ui/index.ts';
import type { LangPickerProps } from './onboardingHost.ts';
import { onboardingTexts as texts } from './onboardingTexts.ts';

export interface OnboardingLanguageButtonProps {
  Picker: ComponentType<LangPickerProps>;
}

export function OnboardingLanguageButton({ Picker }: OnboardingLanguageButtonProps) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const code = languageCode();
  const shown = LANGUAGES.find((language) => language.code === code)?.name ?? code;

  function close(): void {
    setOpen(false);
    button.current?.focus();
  }

  return (
    <>
      <Button
        ref={button}
        variant="ghost"
        className="ob-l"
        aria-label={`${t(texts.lang)}: ${shown}`}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon name="globe" />
        {shown}
        <Icon name="chev-down" size={12} />
      </Button>
      {isOpen && <Picker anchor={button} onClose={close} />}
    </>
  );
}
