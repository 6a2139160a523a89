import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon } from '#kit/ui/index.ts';
import './ConnectGithubPrompt.css';
import { githubTexts as texts } from './texts.ts';

export interface ConnectGithubPromptProps {
  /** There was access, and it has to be given anew. */
  reauth: boolean;
  /** Leads to where GitHub is connected; without it there is no such place here. */
  onGo?: () => void;
  onRefresh?: () => void;
  /** Offers the way without GitHub. */
  onLocal?: () => void;
  /** For a dialog whose own buttons do the rest. */
  bare?: boolean;
}

/** Stands where the repositories would be if the service could see them. */
export function ConnectGithubPrompt(props: ConnectGithubPromptProps) {
  const { reauth, onGo, onRefresh, onLocal, bare } = props;
  const t = useT();
  const why = reauth
    ? { title: texts.reconnectGithub, short: texts.revoked, full: texts.revokedFull }
    : { title: texts.connectGithub, short: texts.connectSub, full: texts.connectSubFull };
  return (
    <div className="gh-c">
      <Icon name="github" size={22} />
      <b>{t(why.title)}</b>
      <p>{t(bare ? why.short : why.full)}</p>
      {onLocal && (
        <Button variant="ghost" size="sm" onClick={onLocal}>
          {t(texts.noGithub)}
        </Button>
      )}
      {!bare && (
        <div className="gh-c-acts">
          {onGo && (
            <Button variant="primary" onClick={onGo}>
              {t(texts.goConnectGithub)}
            </Button>
          )}
          {onRefresh && <Button onClick={onRefresh}>{t(commonWords.refresh)}</Button>}
        </div>
      )}
    </div>
  );
}
