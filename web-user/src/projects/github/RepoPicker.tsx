/*
 * Lets the user tick repositories, narrowed by owner and by search text. A list store made for the
 * grant does the loading, and this component subscribes to it and starts a new load when the owner
 * or the settled text changes. What has been loaded is also filtered here at once, so rows react
 * to typing before the service answers. The selection itself belongs to the parent, which gets
 * each click through `onToggle`.
 */
import type { ConnectorGrant, GithubRepo } from '@qd/contracts/connector.ts';
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useStore } from '#app/useStore.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  ErrorBanner,
  Icon,
  SearchInput,
  Select,
  Spinner,
  Status,
  useSettled,
} from '#kit/ui/index.ts';
import { createRepoList } from './repoList.ts';
import './RepoPicker.css';
import { ALL_OWNERS, filterRepos, repoAccessUrl, repoMeta, repoOwner } from './repos.ts';
import { githubTexts as texts } from './texts.ts';

/** How long typing must pause before the service is asked. */
const TYPING_PAUSE_MS = 250;

export interface RepoPickerProps {
  /**
   * Should keep its identity between renders, because a new object makes a new list and loads it
   * again.
   */
  grant: ConnectorGrant;
  /** Full names, as are the next ones. */
  selected: readonly string[];
  /**
   * Called for ticking and unticking alike. The parent has to change `selected`, or the box goes
   * back to how it was.
   */
  onToggle: (fullName: string) => void;
  /** Already in the project. */
  taken?: readonly string[];
  /** Of the list, in pixels. Without it the list takes the room that there is. */
  maxHeight?: number;
  autoFocus?: boolean;
}

/** A choice among the repositories that the user's GitHub account opens. */
export function RepoPicker(props: RepoPickerProps) {
  const { grant, selected, onToggle, taken = [], maxHeight, autoFocus } = props;
  const t = useT();
  const { call } = useAppServices().api;
  // A name from the menu, or ALL_OWNERS for no limit. It applies at once, unlike the typed text.
  const [owner, setOwner] = useState(ALL_OWNERS);
  const [typed, setTyped] = useState('');
  // Trimmed first, so a blank at the end doesn't cause another request.
  const q = useSettled(typed.trim(), TYPING_PAUSE_MS);

  // Kept across renders, as the store holds the loaded rows and the place to go on from.
  const list = useMemo(() => createRepoList(call, grant), [call, grant]);
  const { repos, owners, cursor, total, work, error, isRefreshed, isSoon } = useStore(list);
  useEffect(() => {
    void list.load({ owner, q });
    // Runs before the next load and on unmount. It is handed over as a bare function, so `stop`
    // has to work without `this`.
    return list.stop;
  }, [list, owner, q]);

  const rows = useRef<HTMLDivElement>(null);
  // Goes back to the top before the browser paints. It follows `typed` and not `q`, because the
  // rows already change with each letter.
  useLayoutEffect(() => {
    rows.current?.scrollTo({ top: 0 });
  }, [owner, typed]);

  // Must stay below all hooks, whose number may not differ between renders.
  if (isSoon) return <p className="rp-none">{t(texts.reposSoon)}</p>;

  // Uses the text as typed, while the service is asked with the settled one. In between, the rows
  // are the matches among what is loaded.
  const shown = filterRepos(repos, { owner, q: typed });
  // Put first in the menu, followed by owners found in the list. The Set drops repeats: accounts a
  // and owners a, b give a, b.
  const accounts = grant.installations?.map(({ account_login }) => account_login) ?? [];
  // With a total of 120 and 50 loaded, 70 are left. An unknown total gives a negative number, and
  // the count isn't shown.
  const left = (total ?? 0) - repos.length;
  // An empty list has three readings: a spinner while work goes on, "no match" once it ended
  // without an error, and just the error banner otherwise. A failure is thus not mistaken for an
  // empty result.
  return (
    <div className="rp">
      <div className="rp-h">
        <Icon name="github" />
        <b>{t(texts.selectRepos)}</b>
        {grant.account_login && <small className="cut">{grant.account_login}</small>}
        <Select
          aria-label={t(texts.repoScope)}
          value={owner}
          onChange={setOwner}
          options={[
            { value: ALL_OWNERS, label: t(texts.allRepos) },
            ...[...new Set([...accounts, ...owners])].map((name) => ({ value: name, label: name })),
          ]}
        />
      </div>
      <SearchInput
        framed
        label={t(texts.searchRepos)}
        placeholder={t(commonWords.search)}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        autoFocus={autoFocus}
      />
      <div
        ref={rows}
        role="group"
        aria-label={t(texts.githubRepos)}
        aria-busy={work === 'refresh'}
        className="rp-l"
        style={{ maxHeight }}
      >
        {shown.map((repo) => (
          <RepoRow
            key={repo.full_name}
            repo={repo}
            isTaken={taken.includes(repo.full_name)}
            isSelected={selected.includes(repo.full_name)}
            onToggle={onToggle}
          />
        ))}
        {shown.length === 0 && work !== null && <Spinner label={t(texts.loadingRepos)} />}
        {shown.length === 0 && work === null && error === undefined && (
          <p className="rp-none">{t(texts.noMatchRepos)}</p>
        )}
        {cursor !== undefined && (
          <Button
            variant="ghost"
            size="sm"
            disabled={work !== null}
            aria-busy={work === 'more'}
            onClick={() => void list.loadMore()}
          >
            {work === 'more' ? t(texts.loading) : t(commonWords.loadMore)}
            {work !== 'more' && left > 0 && <small>{t(texts.moreLeft, { n: left })}</small>}
          </Button>
        )}
      </div>
      <ErrorBanner
        error={error}
        format={(failure) => t(texts.reposFailed, { error: uiErrorText(failure) })}
      />
      <div className="rp-f">
        <span>{t(texts.missingRepo)}</span>
        <ExternalLink href={repoAccessUrl(grant, owner)}>{t(texts.configureAccess)}</ExternalLink>
        <Status as="span" className="sp">
          {isRefreshed && t(texts.reposRefreshed)}
        </Status>
        <Button
          variant="ghost"
          size="sm"
          disabled={work === 'refresh'}
          aria-busy={work === 'refresh'}
          onClick={() => void list.refresh()}
        >
          <Icon name="refresh" size={14} />
          {t(commonWords.refresh)}
        </Button>
      </div>
    </div>
  );
}

interface RepoRowProps extends Pick<RepoPickerProps, 'onToggle'> {
  /**
   * Its full name is what `onToggle` passes on, and it serves as the row's key.
   */
  repo: GithubRepo;
  isSelected: boolean;
  /**
   * Wins over `isSelected`: the box is ticked and locked, and the row says so in place of the lock
   * icon and details.
   */
  isTaken: boolean;
}

function RepoRow({ repo, isSelected, isTaken, onToggle }: RepoRowProps) {
  const t = useT();
  // Where there is no owner, the name stands alone, without a slash before it.
  const owner = repoOwner(repo);
  return (
    <label className="rp-r">
      <input
        type="checkbox"
        checked={isSelected || isTaken}
        disabled={isTaken}
        onChange={() => onToggle(repo.full_name)}
      />
      <span className="rp-n" title={repo.full_name}>
        {owner && <span>{owner}/</span>}
        <b>{repo.name}</b>
      </span>
      {isTaken ? (
        <small>{t(texts.inProject)}</small>
      ) : (
        <>
          {repo.private && (
            <Icon
              name="lock"
              size={13}
              role="img"
              aria-hidden={false}
              aria-label={t(texts.private)}
            />
          )}
          <small>{repoMeta(repo, t)}</small>
        </>
      )}
    </label>
  );
}
