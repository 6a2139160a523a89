import { uiErrorText } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import { ErrorBanner, Spinner } from '#kit/ui/index.ts';
import { ConnectGithubPrompt, RepoPicker, type GithubGrants } from '../github/index.ts';
import { cloudTexts as texts } from './texts.ts';

export interface GithubSourceProps {
  github: GithubGrants;
  /** Full names of the chosen repositories. */
  repos: readonly string[];
  onChange: (repos: readonly string[]) => void;
  /** Leads to the way without GitHub. */
  onLocal?: () => void;
}

/** The choice of the repositories that a project is made of, or what stands in its way. */
export function GithubSource({ github, repos, onChange, onLocal }: GithubSourceProps) {
  const t = useT();
  function toggle(name: string): void {
    onChange(repos.includes(name) ? repos.filter((other) => other !== name) : [...repos, name]);
  }
  switch (github.state) {
    case 'loading':
      return <Spinner label={t(texts.loadingGrant)} />;
    case 'error':
      return (
        <ErrorBanner
          error={github.error}
          format={(error) => t(texts.grantFailed, { error: uiErrorText(error) })}
          onRetry={() => void github.reload()}
        />
      );
    case 'none':
    case 'reauth':
      return <ConnectGithubPrompt bare reauth={github.state === 'reauth'} onLocal={onLocal} />;
    case 'ready':
      return <RepoPicker grant={github.grant} selected={repos} onToggle={toggle} autoFocus />;
    default:
      return github satisfies never;
  }
}
