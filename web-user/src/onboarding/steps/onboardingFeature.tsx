import { createContext, use, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { ReactNode } from 'react';
import type { Feature } from '#app/feature.ts';
import { useCaps } from '#app/platformHooks.ts';
import { withBrand } from '#kit/text/brand.ts';
import { useT } from '#kit/text/useT.ts';
import { useLatest, useToast } from '#kit/ui/index.ts';
import { OnboardingGate } from './OnboardingGate.tsx';

const texts = withBrand({
  welcome: { zh: '欢迎使用 {brand} 云端 Agent', en: 'Welcome to {brand} Cloud Agent' },
});

/** How often the first steps have led into the interface. */
const WelcomeCount = createContext(0);

/** The first steps of a new user, over the interface that they lead to. */
export const onboardingFeature: Feature = {
  name: 'onboarding',
  ShellProvider: FirstSteps,
  ShellInner: WelcomeToast,
};

function FirstSteps({ children }: { children: ReactNode }) {
  const { isClient } = useCaps();
  const [welcomeCount, setWelcomeCount] = useState(0);
  const [isCovered, setCovered] = useState(false);
  const covered = useRef<HTMLDivElement>(null);
  const wasCovered = useRef(false);

  // Behind the first steps nothing could take the focus. Now the user begins to write.
  useLayoutEffect(() => {
    if (wasCovered.current && !isCovered) {
      covered.current?.querySelector<HTMLElement>('[data-kb=composer]')?.focus();
    }
    wasCovered.current = isCovered;
  }, [isCovered]);

  return (
    <WelcomeCount value={welcomeCount}>
      <div ref={covered} className="onb-covered" inert={isCovered}>
        {children}
      </div>
      {isClient && (
        <OnboardingGate
          onCover={setCovered}
          onWelcome={() => setWelcomeCount((count) => count + 1)}
        />
      )}
    </WelcomeCount>
  );
}

function WelcomeToast({ children }: { children: ReactNode }) {
  const count = use(WelcomeCount);
  const latest = useLatest({ push: useToast(), t: useT() });
  useEffect(() => {
    if (count > 0) latest.current.push(latest.current.t(texts.welcome));
  }, [count, latest]);
  return children;
}
