import { useEffect, useRef, useState } from 'react';
import { OnboardingImportStep } from './import/OnboardingImportStep.tsx';
import type { OnboardingHost } from './onboardingHost.ts';
import { OnboardingLanguageButton } from './OnboardingLanguageButton.tsx';
import { OnboardingModelStep } from './OnboardingModelStep.tsx';
import { OnboardingWelcome } from './OnboardingWelcome.tsx';
import './onboarding.css';
import './steps.css';

/** One step after the other, over the whole window. */
export function OnboardingWizard({ host }: { host: OnboardingHost }) {
  const { steps, start, projects = [], LangPicker, finish } = host;
  const [index, setIndex] = useState(() => Math.max(0, start ? steps.indexOf(start) : 0));
  const step = steps[index];
  const box = useRef<HTMLDivElement>(null);

  // Each step is read out from its title on, and Tab begins there.
  useEffect(() => box.current?.focus({ preventScroll: true }), [step]);

  function next(): void {
    if (index < steps.length - 1) setIndex(index + 1);
    else finish({ welcome: true });
  }

  return (
    <div
      ref={box}
      className="qd-onb"
      role="dialog"
      aria-modal="true"
      aria-labelledby="onb-title"
      data-step={step}
      tabIndex={-1}
    >
      {LangPicker && <OnboardingLanguageButton Picker={LangPicker} />}
      {step === 'model' && <OnboardingModelStep host={host} next={next} />}
      {step === 'import' && <OnboardingImportStep host={host} projects={projects} next={next} />}
      {step === 'env' && <OnboardingWelcome host={host} />}
    </div>
  );
}
