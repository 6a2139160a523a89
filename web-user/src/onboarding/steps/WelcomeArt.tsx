import { CountryFlag, PlusVendorLogos } from '#account/plus/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Badge, Icon, Spinner } from '#kit/ui/index.ts';
import { onboardingTexts as texts } from './onboardingTexts.ts';

/** A picture of an agent at work while its user is away. */
export function WelcomeArt() {
  const t = useT();
  return (
    <div className="ob-art" aria-hidden>
      <div className="ob-w">
        <header>
          <CountryFlag cc="US" />
          <span>
            <b>{t(texts.artServer)}</b>
            <small>{t(texts.artRegion)} · Ubuntu 24.04</small>
          </span>
          <Badge tone="success">
            <i className="ob-dot" />
            {t(commonWords.running)}
          </Badge>
        </header>
        <div className="ob-k">
          <b>{t(texts.artTask)}</b>
          <ul>
            <li className="ok">
              <Icon name="check" size={14} />
              {t(texts.artRead)}
            </li>
            <li className="ok">
              <Icon name="check" size={14} />
              {t(texts.artEdit)}
            </li>
            <li className="go">
              <Spinner size={14} />
              {t(texts.artTest)}
            </li>
          </ul>
          <span className="ob-bar">
            <i />
          </span>
          <ul>
            <li className="todo">
              <i />
              {t(texts.artPr)}
            </li>
          </ul>
        </div>
      </div>
      <span className="ob-c a">
        <Icon name="moon" size={14} />
        {t(texts.artOff)}
      </span>
      <span className="ob-c b">
        {t(texts.artModels)}
        <PlusVendorLogos />
      </span>
    </div>
  );
}
