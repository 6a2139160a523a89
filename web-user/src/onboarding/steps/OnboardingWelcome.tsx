import { useState } from 'react';
import { planSpecLine, PlusButton, PlusTag } from '#account/plus/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon, type IconName } from '#kit/ui/index.ts';
import type { OnboardingHost } from './onboardingHost.ts';
import { onboardingTexts as texts } from './onboardingTexts.ts';
import { WelcomeArt } from './WelcomeArt.tsx';

/** What the plan gives, and the way past it. */
export function OnboardingWelcome({ host }: { host: OnboardingHost }) {
  const t = useT();
  const [isBuying, setBuying] = useState(false);
  return (
    <div className="ob-2">
      <div>
        <PlusTag />
        <h1 id="onb-title">{t(texts.welTitle)}</h1>
        <p className="ob-s">
          {t(texts.welSub1)}
          <br />
          {t(texts.welSub2)}
        </p>
        <ul className="ob-p">
          <Point icon="cloud" title={t(texts.ptServer)} line={planSpecLine(host.plusPlan)} />
          <Point icon="moon" title={t(texts.ptAway)} line={t(texts.ptAwaySub)} />
          <Point icon="sparkle" title={t(texts.ptModels)} line={t(texts.ptModelsSub)} />
        </ul>
        <div className="ob-a">
          <PlusButton size="lg" onClick={() => setBuying(true)}>
            <Icon name="sparkle" />
            {t(texts.plus)}
          </PlusButton>
          <Button variant="ghost" size="lg" onClick={() => host.finish({ welcome: true })}>
            {t(texts.explore)}
            <Icon name="chev-right" size={14} />
          </Button>
        </div>
        <small className="ob-n">{t(texts.welNote)}</small>
      </div>
      <WelcomeArt />
      {isBuying &&
        host.renderPlus(
          () => setBuying(false),
          () => host.finish({}),
        )}
    </div>
  );
}

interface PointProps {
  icon: IconName;
  title: string;
  line: string;
}

function Point({ icon, title, line }: PointProps) {
  return (
    <li>
      <Icon name={icon} size={18} />
      <span>
        <b>{title}</b>
        {line && <small>{line}</small>}
      </span>
    </li>
  );
}
