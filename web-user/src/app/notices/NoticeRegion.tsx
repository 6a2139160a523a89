import {
  useLayoutEffect,
  useRef,
  useSyncExternalStore,
  type CSSProperties,
  type ReactElement,
} from 'react';
import { flushSync } from 'react-dom';
import { useT } from '#kit/text/useT.ts';
import { Button, classNames } from '#kit/ui/index.ts';
import type { Notices } from './createNotices.ts';
import { NoticeCard } from './NoticeCard.tsx';
import { NoticeClock } from './NoticeClock.tsx';
import { useNotices } from './NoticeProvider.tsx';
import './notices.css';
import { useFocusAfterNotice } from './useFocusAfterNotice.ts';
import { deckDepth, type NoticeAction, type NoticeItem } from './noticeStack.ts';
import { noticeTexts } from './noticeTexts.ts';

/** How far each card looks out from under the one on top of it. */
const PEEK_PX = 7;

/** The notices of a page. It takes no room while there are none. */
export function NoticeRegion({ scope }: { scope: string }) {
  const notices = useNotices();
  return notices ? <Region notices={notices} scope={scope} /> : null;
}

function Region({ notices, scope }: { notices: Notices; scope: string }) {
  const t = useT();
  const region = useRef<HTMLElement>(null);
  const { items, open } = useSyncExternalStore(notices.subscribe, () => notices.state(scope));
  const isList = open && items.length > 1;
  const depth = isList ? 0 : deckDepth(items.length);
  const dispatch = (action: NoticeAction) => notices.dispatch(scope, action);

  const focusProps = useFocusAfterNotice(region, items);

  function setOpen(isOpen: boolean): void {
    // The button that was pressed goes away. The one that undoes it takes the focus.
    flushSync(() => dispatch({ type: 'open', open: isOpen }));
    region.current?.querySelector<HTMLElement>('.ce-fold')?.focus();
  }

  const cardOf = (item: NoticeItem, more?: number) => (
    <NoticeCard
      key={item.id}
      item={item}
      more={more}
      dispatch={dispatch}
      onRetry={() => void notices.retry(scope, item.id)}
      onAct={item.handlers.act ?? notices.act}
      onExpand={() => setOpen(true)}
    />
  );

  return (
    <section
      ref={region}
      className={classNames('cx-errs', depth > 0 && 'deck')}
      style={{ '--ce-peek': `${depth * PEEK_PX}px` } as CSSProperties}
      aria-label={t(noticeTexts.region)}
      {...focusProps}
    >
      {items.map((item) => (
        <NoticeClock key={item.id} notices={notices} scope={scope} item={item} />
      ))}
      {isList ? (
        <>
          <div className="ce-hd">
            {t(noticeTexts.count, { n: items.length })}
            <span className="sp" />
            <Button variant="ghost" size="sm" className="ce-fold" onClick={() => setOpen(false)}>
              {t(noticeTexts.collapse)}
            </Button>
            <Button variant="ghost" size="sm" onClick={() => dispatch({ type: 'clear' })}>
              {t(noticeTexts.dismissAll)}
            </Button>
          </div>
          <List>{items.map((item) => cardOf(item))}</List>
        </>
      ) : (
        <>
          {items
            .slice(-1 - depth, -1)
            .toReversed()
            .map(({ id, look }, index) => (
              <div
                key={id}
                className={classNames('ce-g', `g${index + 1}`, look.tone === 'warn' && 'warn')}
                onClick={() => setOpen(true)}
              />
            ))}
          {items.slice(-1).map((item) => cardOf(item, items.length - 1))}
        </>
      )}
    </section>
  );
}

/** Keeps its end in view, where the latest notice is. */
function List({ children }: { children: readonly ReactElement[] }) {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [children.length]);
  return (
    <div ref={list} className="ce-list">
      {children}
    </div>
  );
}
