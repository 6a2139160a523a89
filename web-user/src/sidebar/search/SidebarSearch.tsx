/*
 * Shows a popover with a search field and a list of chats that is steered from that field. The
 * typed text goes into query at once, while the list works with a deferred copy; that copy is both
 * matched against the chats at hand and handed to useOlderChats, whose finds are merged in by
 * useSearch. The selection is kept as a chat's id and turned into an index for whichever list is
 * in question, so it survives reordering. Keys and clicks both end in open, which closes the
 * search and then reports the chosen id.
 */
import type { Session } from '@qd/contracts/session.ts';
import {
  useDeferredValue,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type KeyboardEvent,
  type RefObject,
} from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  isStandaloneSession,
  searchSessions,
  searchStatusText,
  sidebarTexts as texts,
  useSidebarSync,
} from '#app/session-lists/index.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useStore } from '#app/useStore.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, Popover, SearchInput, Status } from '#kit/ui/index.ts';
import './search.css';
import { useOlderChats } from './useOlderChats.ts';

export interface SidebarSearchProps {
  /** It hangs from here, if that is in view. */
  anchor: RefObject<HTMLElement | null>;
  /**
   * Called when the popover closes, and also right before onOpen when a chat is chosen.
   */
  onClose: () => void;
  onOpen: (sessionId: string) => void;
}

/** Finds a chat by its title or its project. The focus stays in the search field. */
export function SidebarSearch({ anchor, onClose, onOpen }: SidebarSearchProps) {
  const t = useT();
  // Names the list itself and, with the row's index appended, each row, so that the field can
  // point at the selected one while it keeps the focus.
  const id = useId();
  const [query, setQuery] = useState('');
  /** The chat that the user has gone to by key or pointer. The list may change around it. */
  const [chosenId, setChosenId] = useState<string>();
  // The list may come after the letters: with thousands of chats, typing goes first.
  const listedQuery = useDeferredValue(query);
  const older = useOlderChats(listedQuery);
  const { find, projectNames } = useSearch(older.chats);
  // Until the sidebar's lists have loaded, an empty result proves nothing, so the loading text
  // shows instead of "none found".
  const isLoaded = useStore(useSidebarSync().data, ({ loaded }) => loaded);
  const results = useMemo(() => find(listedQuery), [find, listedQuery]);
  const selected = selectedIn(results);

  const selectedOption = useRef<HTMLDivElement>(null);
  // Runs before painting, so the row is not seen out of place first. With "nearest", a row that is
  // already in view doesn't move the list.
  useLayoutEffect(() => {
    selectedOption.current?.scrollIntoView({ block: 'nearest' });
  }, [selected]);

  /** The first one counts as selected while the user has only searched. */
  function selectedIn(list: readonly Session[]): number {
    // Looked up by id each time: a chat that moves from row 1 to row 2 stays selected, and one
    // that has left the list gives -1.
    const index = list.findIndex(({ session_id }) => session_id === chosenId);
    // With a blank query and nothing chosen the result is -1, so no row is marked. With text it is
    // 0 even for an empty list, so callers must allow for a missing row at that index.
    return index === -1 && query.trim() !== '' ? 0 : index;
  }

  function search(text: string): void {
    setQuery(text);
    // Without this, a chat chosen earlier would stay selected under new text whenever it still
    // matches, instead of the first result.
    setChosenId(undefined);
  }

  function open(session: Session | undefined): void {
    // An empty list hands over undefined on Enter; the search then simply stays open.
    if (!session) return;
    onClose();
    onOpen(session.session_id);
  }

  function handleKey(event: KeyboardEvent): void {
    // While an input method composes text, Enter and the arrows belong to its list of suggestions
    // and must not move or open anything here.
    if (isComposing(event.nativeEvent)) return;
    // Whoever types fast and presses Enter means what stands in the field.
    const found = query === listedQuery ? results : find(query);
    const { length } = found;
    const index = selectedIn(found);
    if (event.key === 'Enter') {
      event.preventDefault();
      // With nothing typed or chosen the index is -1, which finds no entry, so Enter opens the
      // first chat.
      open(found[index] ?? found[0]);
    } else if (event.key === 'ArrowDown' && length > 0) {
      event.preventDefault();
      // Wraps at the end: among three rows, index 2 leads to (2 + 1) % 3 = 0. From -1, nothing
      // selected, it leads to 0 as well.
      setChosenId(found[(index + 1) % length]?.session_id);
    } else if (event.key === 'ArrowUp' && length > 0) {
      event.preventDefault();
      // From the first row or from no selection, at(-1) gives the last row; index 2 gives 1.
      setChosenId(found.at(index > 0 ? index - 1 : -1)?.session_id);
    }
  }

  function placeAndStatus(session: Session): string {
    // A project that is unknown or has an empty name yields a falsy value, and the line then shows
    // the status alone.
    const project = isStandaloneSession(session) ? '' : projectNames.get(session.project_id ?? '');
    const status = t(searchStatusText(session));
    return project ? `${project} · ${status}` : status;
  }

  const isLoading = older.isAsking || !isLoaded;
  function emptyText(): string {
    // The error comes first, since after a failed request nobody can say that there are no
    // matches. It shows only when the list is empty; local matches are still listed without it.
    if (older.error !== undefined) return uiErrorText(older.error);
    return t(listedQuery.trim() === '' ? texts.noChats : texts.searchNone);
  }

  return (
    <Popover
      open
      isFree
      onClose={onClose}
      anchor={anchor}
      label={t(texts.searchTitle)}
      className="sr"
    >
      <SearchInput
        data-autofocus
        role="combobox"
        aria-expanded
        aria-controls={id}
        aria-activedescendant={results[selected] && `${id}${selected}`}
        aria-autocomplete="list"
        label={t(texts.searchTitle)}
        value={query}
        onChange={(event) => search(event.target.value)}
        onKeyDown={handleKey}
      />
      <div
        id={id}
        className="sr-ls"
        // Tab leads on, and doesn't stop at what scrolls.
        tabIndex={-1}
        role="listbox"
        aria-label={t(texts.searchTitle)}
        // A press leaves the focus in the search field.
        onMouseDown={(event) => event.preventDefault()}
      >
        {results.map((session, index) => (
          <div
            key={session.session_id}
            id={`${id}${index}`}
            ref={index === selected ? selectedOption : undefined}
            className="sr-it"
            role="option"
            aria-selected={index === selected}
            onPointerMove={() => setChosenId(session.session_id)}
            onClick={() => open(session)}
          >
            <Icon name="chat" />
            <span className="cut">
              <b className="cut">{session.title?.trim() || t(texts.untitled)}</b>
              <small className="cut">{placeAndStatus(session)}</small>
            </span>
          </div>
        ))}
      </div>
      {results.length === 0 &&
        (isLoading ? (
          <p className="sr-none">{t(commonWords.loadingEllipsis)}</p>
        ) : (
          <Status className="sr-none">{emptyText()}</Status>
        ))}
    </Popover>
  );
}

function useSearch(older: readonly Session[]) {
  const t = useT();
  const { byId } = useStore(useAppServices().stores.sessions);
  const projects = useStore(useSidebarSync().data, (state) => state.projects);
  // The memo keeps find the same between renders until chats, projects or language change. The
  // results are memoized on it, so a new function each time would search again at every render.
  return useMemo(() => {
    // A chat that the store holds wins over the service's copy. Keeping both would list it twice,
    // with two rows under one key.
    const unknown = older.filter(({ session_id }) => !byId.has(session_id));
    const sessions = [...byId.values(), ...unknown];
    const projectNames = new Map(projects.map(({ project_id, name = '' }) => [project_id, name]));
    // The label for untitled chats goes along, so typing "new chat" finds those that have no
    // title.
    const find = (query: string) =>
      searchSessions(sessions, projectNames, query, t(texts.untitled));
    return { find, projectNames };
  }, [byId, older, projects, t]);
}
