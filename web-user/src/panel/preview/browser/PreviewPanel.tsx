/*
 * Puts the browser of a session together: the bar, one frame per tab and the layer for notes. The
 * tabs come from the preview store, and the panel itself holds just whether it fills the window
 * and what each frame reports to show. The annotation mode is created here, because its button,
 * its layer, the frames and the Escape key all share it. Closing a tab and opening outside are
 * also defined here once and handed to the parts that need them.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, closeByEscape, Icon, useLatest } from '#kit/ui/index.ts';
import { AnnotateButton, AnnotationLayer, useAnnotationMode } from '../annotate/index.ts';
import { PreviewTabFrame, type SiteAccess } from '../frame/index.ts';
import { previewStore, previewTexts, usePreviewState, type PreviewView } from '../model/index.ts';
import { AddressField } from './AddressField.tsx';
import { HistoryButtons } from './HistoryButtons.tsx';
import { PreviewMoreMenu } from './PreviewMoreMenu.tsx';
import './previewPanel.css';
import { PreviewTabRow } from './PreviewTabRow.tsx';
import { useAloneOnPage } from './useAloneOnPage.ts';

export interface PreviewPanelProps extends SiteAccess {
  sessionId: string;
  /** The user sees the panel. */
  active: boolean;
  /** Hides the panel. */
  onClose: () => void;
  /** The panel takes the whole window. */
  onFullScreen: () => void;
}

/**
 * The browser of a session. Its tabs stand in the strip of the drawer; only in full screen, which
 * covers that strip, does the panel show them itself.
 */
export function PreviewPanel(props: PreviewPanelProps) {
  const { sessionId, active, onClose, onFullScreen, unavailable, openInBrowser } = props;
  const t = useT();
  const { pv } = usePreviewState(sessionId);
  const [isFullScreen, setFullScreen] = useState(false);
  // Put away, it comes back in its place beside the chat.
  if (isFullScreen && !active) setFullScreen(false);
  const [views, setViews] = useState<ReadonlyMap<number, PreviewView>>(new Map());
  const panelRef = useRef<HTMLDivElement>(null);
  const bodyRef = useRef<HTMLDivElement>(null);
  const annotateRef = useRef<HTMLButtonElement>(null);

  const mode = useAnnotationMode(sessionId, pv, () => setFullScreen(false));
  // Adds to the last map instead of one from a render, so the callback can stay the same for all
  // frames.
  const noteView = useCallback(
    (tabId: number, view: PreviewView) => setViews((last) => new Map(last).set(tabId, view)),
    [],
  );
  useAloneOnPage(panelRef, isFullScreen);
  // mode.escape() returns true when it closed a note or ended picking, so full screen is left only
  // by a later press.
  const latestEscape = useLatest(() => mode.escape() || setFullScreen(false));
  // The key is claimed only while there is something to back out of; otherwise it is left to the
  // rest of the page.
  const takesEscape = active && (isFullScreen || mode.on || mode.editor !== undefined);
  useEffect(
    () => (takesEscape ? closeByEscape(() => latestEscape.current()) : undefined),
    [takesEscape, latestEscape],
  );

  const { cur } = pv;
  function openOutside(): void {
    if (cur !== null) openInBrowser(cur);
  }
  function closeTab(tabId: number): void {
    // The store returns how many tabs are left, and a panel without tabs is hidden.
    if (previewStore.closeTab(sessionId, tabId) === 0) onClose();
  }
  function toggleFullScreen(): void {
    setFullScreen(!isFullScreen);
    // isFullScreen is still the value from before the switch, so this is called on entering and
    // not on leaving.
    if (!isFullScreen) onFullScreen();
  }

  // Each tab keeps its own frame, keyed by its id, and only the one in view is told that it is
  // active. While the panel is put away, none is.
  return (
    <div
      ref={panelRef}
      id="qd-preview-panel"
      className={classNames('pv', isFullScreen && 'pv--full')}
      {...(isFullScreen && {
        role: 'dialog',
        'aria-modal': true,
        'aria-label': t(previewTexts.fullPreview),
      })}
    >
      {isFullScreen && (
        <PreviewTabRow
          sessionId={sessionId}
          pv={pv}
          views={views}
          closeTab={closeTab}
          onClose={onClose}
          onLeaveFullScreen={toggleFullScreen}
        />
      )}
      <div className="pv-bar">
        <HistoryButtons sessionId={sessionId} pv={pv} />
        <AnnotateButton ref={annotateRef} mode={mode} />
        <AddressField sessionId={sessionId} active={active} onExt={openOutside} />
        <PreviewMoreMenu
          sessionId={sessionId}
          pv={pv}
          closeTab={closeTab}
          fullScreen={{ isOn: isFullScreen, toggle: toggleFullScreen }}
          onExt={openOutside}
        />
      </div>
      {pv.err && (
        <p className="pv-err" role="alert">
          {t(previewTexts.httpOnly)}
        </p>
      )}
      <div ref={bodyRef} className="pv-bd">
        {pv.tabs.map((tab) => (
          <PreviewTabFrame
            key={tab.id}
            {...props}
            tab={tab}
            active={active && tab.id === pv.active}
            onExt={openOutside}
            onView={noteView}
            bridge={mode.bridge}
          />
        ))}
        <AnnotationLayer mode={mode} boxRef={bodyRef} focusBackRef={annotateRef} />
        {pv.tabs.length === 0 && (
          <div className="pv-st">
            <Icon name="globe" size={22} />
            <h3>{t(previewTexts.nothing)}</h3>
            <p>{unavailable ?? t(previewTexts.emptyHint)}</p>
          </div>
        )}
      </div>
    </div>
  );
}
