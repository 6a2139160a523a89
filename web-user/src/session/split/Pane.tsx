import {
  memo,
  useMemo,
  useRef,
  useState,
  type KeyboardEvent,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
} from 'react';
import { ErrorBoundary } from '#app/ErrorBoundary.tsx';
import { pageMark } from '#app/shortcuts/index.ts';
import { useT } from '#kit/text/useT.ts';
import { DialogTitleScope, Icon, IconButton } from '#kit/ui/index.ts';
import { AddPanePopup, type AddPanePopupProps } from './AddPanePopup.tsx';
import { focusActiveComposer } from './focusActiveComposer.ts';
import type { SessionPane } from './sessionPane.ts';
import { usePaneTitle } from './splitContext.ts';
import { SplitLayoutPicker } from './SplitLayoutPicker.tsx';
import type { SplitState } from './splitState.ts';
import { splitTexts as texts } from './splitTexts.ts';
import type { PaneActions } from './usePaneActions.ts';

export interface PaneProps {
  index: number;
  id: string | null;
  isActive: boolean;
  paneKey: string;
  isSplit: boolean;
  /** How many tracks of the grid it covers. */
  span: number;
  /** All panes, for one that has no session. */
  view?: SplitState;
  renderSession: (id: string, pane?: SessionPane) => ReactElement;
  actions: PaneActions;
  /** The home page. */
  children?: ReactNode;
}

/** One place of the split view; without one, the place of the page. */
export const Pane = memo(function Pane(props: PaneProps) {
  const { index, id, isActive, paneKey, isSplit, span, view, actions } = props;
  const t = useT();

  function activateByKey(event: KeyboardEvent): void {
    const isOwn = event.target === event.currentTarget;
    if (!isOwn || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    actions.activate(index);
    focusActiveComposer();
  }

  const isWaiting = isSplit && !isActive && id !== null;
  const title = usePaneTitle(isSplit ? id : null);
  const name = isActive ? texts.activePane : id === null ? texts.emptyPane : texts.pane;
  return (
    <div
      className="pg-p"
      data-cell={index}
      {...pageMark('pane', id ?? '')}
      {...pageMark('activePane', '', isActive)}
      {...(isSplit && {
        role: 'group',
        'aria-label': [t(name), title].filter(Boolean).join(' · '),
        style: { order: index, gridColumn: `span ${span}` },
      })}
      tabIndex={isWaiting ? 0 : undefined}
      onKeyDown={isWaiting ? activateByKey : undefined}
    >
      <ErrorBoundary
        resetKey={paneKey}
        fallback={isSplit ? <PaneFailure onClose={() => actions.close(index)} /> : undefined}
      >
        {id !== null ? (
          <ChatTitleScope id={isSplit ? id : null}>
            <SessionContent {...props} id={id} />
          </ChatTitleScope>
        ) : isActive ? (
          <>
            {props.children}
            {isSplit && (
              <div className="pg-tools">
                <SplitLayoutPicker />
                <CloseButton size={17} onClick={() => actions.close(index)} />
              </div>
            )}
          </>
        ) : (
          view && <EmptyPane index={index} view={view} actions={actions} />
        )}
      </ErrorBoundary>
    </div>
  );
});

/** Side by side, dialogs say which chat they are about. */
function ChatTitleScope({ id, children }: { id: string | null; children: ReactNode }) {
  return <DialogTitleScope label={usePaneTitle(id)}>{children}</DialogTitleScope>;
}

/** The session's page. It is drawn anew only when something changes for it. */
function SessionContent({
  index,
  id,
  isActive,
  isSplit,
  renderSession,
  actions,
}: PaneProps & { id: string }): ReactElement {
  return useMemo(
    () =>
      renderSession(
        id,
        isSplit
          ? {
              active: isActive,
              onClose: () => actions.close(index),
              onGone: () => actions.markGone(id),
            }
          : undefined,
      ),
    [renderSession, id, isSplit, isActive, actions, index],
  );
}

interface EmptyPaneProps {
  index: number;
  view: SplitState;
  actions: PaneActions;
}

function EmptyPane({ index, view, actions }: EmptyPaneProps) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const hint = useRef<HTMLSpanElement>(null);
  const [menu, setMenu] = useState<Pick<AddPanePopupProps, 'at' | 'isByKey'> | null>(null);

  function toggleMenu({ detail, clientX, clientY }: MouseEvent): void {
    // A click by key has no pointer behind it.
    const isByKey = detail === 0;
    const { left, width, bottom } = hint.current!.getBoundingClientRect();
    const at = isByKey ? { x: left + width / 2, y: bottom } : { x: clientX, y: clientY };
    setMenu(menu ? null : { at, isByKey });
  }

  return (
    <>
      <CloseHeader onClose={() => actions.close(index)} />
      <button
        ref={button}
        type="button"
        className="pg-add"
        aria-haspopup="menu"
        onClick={toggleMenu}
      >
        <Icon name="plus" size={22} />
        <span ref={hint}>{t(texts.dropHint)}</span>
      </button>
      {menu && (
        <AddPanePopup
          view={view}
          anchor={button}
          {...menu}
          onClose={() => setMenu(null)}
          onChoose={(id) => {
            actions.fill(index, id);
            focusActiveComposer();
          }}
        />
      )}
    </>
  );
}

/** All the header that a pane without a page needs. */
function CloseHeader({ onClose }: { onClose: () => void }) {
  return (
    <header className="pg-hd">
      <CloseButton size={15} onClick={onClose} />
    </header>
  );
}

function CloseButton({ size, onClick }: { size: number; onClick: () => void }) {
  const label = useT()(texts.closePane);
  return <IconButton icon={<Icon name="close" size={size} />} label={label} onClick={onClick} />;
}

function PaneFailure({ onClose }: { onClose: () => void }) {
  const t = useT();
  return (
    <>
      <CloseHeader onClose={onClose} />
      <div className="empty" role="alert">
        <Icon name="warnline" size={22} />
        <b>{t(texts.paneError)}</b>
      </div>
    </>
  );
}
