import type { TextPair } from '@qd/core/text.ts';
import { Link } from 'react-router';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { siteAddress } from '#app/pageLinks.ts';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useOptionalWorkspace } from '#app/workspace/index.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { Button, buttonClass } from '#kit/ui/index.ts';
import './PlanGuideCard.css';
import type { PlanGuide } from './planGuides.ts';

/** Says what the plan doesn't allow, in the place where it would be. */
export function PlanGuideCard({ guide: { title, text, action } }: { guide: PlanGuide }) {
  const t = useT();
  const plan = useOptionalWorkspace()?.plan;
  return (
    <div className="guide" role="alert">
      <div className="guide-tx">
        <b>{guideText(title, t)}</b>
        <span>{guideText(text, t)}</span>
      </div>
      {action && 'href' in action && <GuideLink href={action.href}>{t(action.label)}</GuideLink>}
      {action && 'plus' in action && plan && (
        <Button variant="primary" size="lg" onClick={() => plan.open()}>
          {t(action.label)}
        </Button>
      )}
    </div>
  );
}

function GuideLink({ href, children }: { href: string; children: string }) {
  const { appInfo } = usePlatform();
  const className = buttonClass({ variant: 'primary', size: 'lg' });
  if (href.startsWith('#')) {
    return (
      <Link className={className} to={href.slice(1)}>
        {children}
      </Link>
    );
  }
  return (
    <ExternalLink className={className} href={siteAddress(href, appInfo())}>
      {children}
    </ExternalLink>
  );
}

function guideText(text: string | TextPair, t: Translate): string {
  return typeof text === 'string' ? text : t(text);
}
