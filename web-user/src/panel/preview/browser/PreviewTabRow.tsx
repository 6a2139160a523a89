/*
 * Shows the tabs of the preview as a tab list for full screen, with buttons for a new tab, for
 * leaving full screen and for hiding the panel. Selecting goes to the preview store, closing to
 * the panel, and the new active tab comes back through pv. Only then does the layout effect scroll
 * it into view and, after a key press, focus it. Just the active tab can be reached with the Tab
 * key; the arrows lead to the others.
 */
import { useLayoutEffect, useRef, type KeyboardEvent } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, IconButton, Spinner } from '#kit/ui/index.ts';
import {
  previewAddressLabel,
  previewStore,
  previewTabLabel,
  previewTexts,
  type PreviewTabs,
  type PreviewView,
} from '../model/index.ts';

export interface PreviewTabRowProps {
  sessionId: string;
  pv: PreviewTabs;
  /** What each tab shows. */
  views: ReadonlyMap<number, PreviewView>;
  closeTab: (tabId: number) => void;
  onLeaveFullScreen: () => void;
  onClose: () => void;
}

export function PreviewTabRow(props: PreviewTabRowProps) {
  const { sessionId, pv, views, closeTab, onLeaveFullScreen, onClose } = props;
  const { tabs, active } = pv;
  const t = useT();
  const list = useRef<HTMLDivElement>(null);
  // Set by a key press and used up by the layout effect, so that a tab selected by mouse or from
  // elsewhere does not pull the focus to itself.
  const movesFocus = useRef(false);
  const activeTab = tabs.find(({ id }) => id === active);
  const activeLabel = activeTab && previewTabLabel(activeTab);

  useLayoutEffect(() => {
    const tab = list.current?.querySelector<HTMLElement>('[aria-selected="true"]');
    tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    if (movesFocus.current) tab?.focus();
    // The label is watched too, since a new title can change the width of the tab and push it out
    // of view.
    movesFocus.current = false;
  }, [active, activeLabel]);

  function pressKey(event: KeyboardEvent, index: number): void {
    // The close button has keys of its own.
    if (event.target !== event.currentTarget) return;
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    const isClosing = event.key === 'Delete' || event.key === 'Backspace';
    // Other keys return before preventDefault, so they keep their usual effect.
    if (!step && !isClosing) return;
    event.preventDefault();
    movesFocus.current = true;
    // Wraps at both ends. With three tabs, right from index 2 gives 3 % 3, the first; left from 0
    // gives -1, which at() reads as the last.
    const tab = tabs.at((index + (step ?? 0)) % tabs.length);
    if (isClosing) closeTab(tabs[index]!.id);
    else if (tab) previewStore.selectTab(sessionId, tab.id);
  }

  return (
    <div className="dw-tb">
      <div ref={list} className="dw-tabs" role="tablist" aria-label={t(previewTexts.previewTabs)}>
        {tabs.map((tab, index) => {
          const { id, cur } = tab;
          const label = previewTabLabel(tab);
          const isActive = id === active;
          return (
            <div
              key={id}
              className={classNames('dw-tab', isActive && 'on')}
              role="tab"
              aria-label={label}
              aria-selected={isActive}
              tabIndex={isActive ? 0 : -1}
              data-tab={id}
              data-tip={label}
              data-tip-sub={cur === null ? undefined : previewAddressLabel(cur)}
              onClick={() => previewStore.selectTab(sessionId, id)}
              onAuxClick={({ button }) => button === 1 && closeTab(id)}
              onKeyDown={(event) => pressKey(event, index)}
            >
              {views.get(id) === 'load' ? <Spinner size={14} /> : <Icon name="globe" size={14} />}
              <span className="cut">{label}</span>
              <button
                type="button"
                className="x"
                tabIndex={-1}
                aria-label={t(previewTexts.closeTabOf, { label })}
                onClick={(event) => {
                  // Otherwise the click would reach the tab around the button and select the one
                  // being closed.
                  event.stopPropagation();
                  closeTab(id);
                }}
              >
                <Icon name="close" size={12} />
              </button>
            </div>
          );
        })}
      </div>
      <IconButton
        icon="plus"
        label={t(previewTexts.newTabBtn)}
        onClick={() => previewStore.newTab(sessionId)}
      />
      <span className="sp" />
      <IconButton
        icon="fullscreen-exit"
        label={t(commonWords.exitFullScreen)}
        pressed
        onClick={onLeaveFullScreen}
      />
      <IconButton
        icon={<Icon name="sidebar" className="dw-tg-i" />}
        label={t(previewTexts.hidePreview)}
        data-tip={t(previewTexts.collapse)}
        onClick={onClose}
      />
    </div>
  );
}
