import { useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import { ProviderGlyph } from '#models/model-sources/providers/index.ts';
import type { ModelSetupKind, OnboardingHost } from './onboardingHost.ts';
import { onboardingTexts as texts } from './onboardingTexts.ts';

export interface OnboardingModelStepProps {
  host: OnboardingHost;
  next: () => void;
}

interface ModelOption {
  kind: ModelSetupKind;
  title: string;
  names: string;
  logos: readonly string[];
}

/** Lets the user say where models come from, and adds the first source. */
export function OnboardingModelStep({ host, next }: OnboardingModelStepProps) {
  const t = useT();
  const [chosen, setChosen] = useState<ModelSetupKind>();
  const [isAdding, setAdding] = useState(false);
  const options: ModelOption[] = [
    {
      kind: 'sub',
      title: t(texts.sub),
      names: 'ChatGPT · Claude · Grok',
      logos: ['openai', 'anthropic', 'grok'],
    },
    {
      kind: 'key',
      title: 'BYOK',
      names: `OpenRouter · Tolvenar · ${t(texts.siliconflow)}`,
      logos: ['openrouter', 'tolvenar', 'siliconflow'],
    },
  ];

  function finishSetup(): void {
    setAdding(false);
    next();
  }

  return (
    <div className="ob-1">
      <h1 id="onb-title">{t(texts.modelTitle)}</h1>
      <p className="ob-s">{t(texts.modelSub)}</p>
      <div className="ob-o" role="radiogroup" aria-label={t(texts.modelGroup)}>
        {options.map(({ kind, title, names, logos }) => (
          <button
            key={kind}
            type="button"
            role="radio"
            aria-checked={kind === chosen}
            onClick={() => setChosen(kind)}
          >
            <span>
              <b>{title}</b>
              <small>{names}</small>
            </span>
            <span className="sp-plus-logos" aria-hidden>
              {logos.map((id) => (
                <span key={id}>
                  <ProviderGlyph id={id} size={13} />
                </span>
              ))}
            </span>
          </button>
        ))}
      </div>
      <Button
        variant="primary"
        size="lg"
        className="ob-g"
        disabled={!chosen}
        onClick={() => setAdding(true)}
      >
        {t(commonWords.continue)}
      </Button>
      <Button variant="ghost" className="ob-k2" onClick={next}>
        {t(commonWords.skip)}
      </Button>
      {isAdding && chosen && host.renderModelSetup(chosen, finishSetup, () => setAdding(false))}
    </div>
  );
}
