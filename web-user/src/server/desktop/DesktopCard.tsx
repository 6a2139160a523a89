/*
 * Shows the latest picture of the desktop, or words for why there is none, and leads to the full
 * view. Facts about the server come from context, pictures from a polling hook and the starting
 * state from a single status request. A press on the picture or on the main button goes through
 * `requireVm` and then sets `isOpen`, which both switches the desk on and mounts the full view.
 * Closing that view clears the flag again.
 */
import { useState, type ReactNode } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, disabledClickProps, Icon } from '#kit/ui/index.ts';
import { serverTexts as texts } from '../serverTexts.ts';
import { useDesktopServer, useDesktop } from '../desktop-connection/index.ts';
import './desktop.css';
import { DesktopFullView } from './DesktopFullView.tsx';
import { useDesktopReadiness, useDesktopSnapshot } from './useDesktopPreview.ts';

export interface DesktopCardProps {
  /** What the cloud server is. */
  children: ReactNode;
  /** Further actions. */
  extra?: ReactNode;
  /** Why the desktop can't be opened yet. */
  blocked?: string | undefined;
}

/** What is on the desktop right now, and the way to it. */
export function DesktopCard({ children, extra, blocked }: DesktopCardProps) {
  const t = useT();
  const { hasEnv, ready, requireVm } = useDesktopServer();
  const [isOpen, setIsOpen] = useState(false);
  // Hooks can't be called conditionally, so `isOpen` is handed in as the switch instead.
  const desk = useDesktop(isOpen);
  const snapshot = useDesktopSnapshot(ready);
  const state = useDesktopReadiness(ready);
  // An old server has no more to say of its desktop.
  const isUnsupported = ready && (snapshot.phase === 'unsupported' || state === 'unknown');
  // Both buttons spread this one object, so they are disabled under the same condition and do the
  // same thing.
  const press = disabledClickProps<HTMLButtonElement>(isUnsupported || Boolean(blocked), () => {
    const open = () => setIsOpen(true);
    // `open` is handed to `requireVm` and is also called here when the answer is true. Otherwise
    // the view stays shut for now.
    if (requireVm(open)) open();
  });

  // The first match wins, so the order matters: a blocked card says it is being set up even when
  // there is no server yet.
  function label() {
    if (blocked) return texts.settingUp;
    if (!hasEnv) return texts.noServer;
    if (!ready) return texts.serverNotRunning;
    if (isUnsupported) return texts.desktopNotSupported;
    if (state === 'starting') return commonWords.preparing;
    if (state === 'failed') return texts.desktopUnavailable;
    return snapshot.phase === 'starting' ? texts.desktopStarting : texts.serverDesktop;
  }

  const preview = t(texts.desktopPreview);
  // Undefined while a picture is shown. The button is then named by the preview text alone,
  // otherwise by both parts, as in "Desktop preview · Setting up".
  const shown = snapshot.phase === 'ok' ? undefined : t(label());
  return (
    <section className="sgroup dk-card">
      <button
        type="button"
        className="dk-preview"
        aria-label={shown === undefined ? preview : `${preview} · ${shown}`}
        data-tip={blocked}
        {...press}
      >
        {snapshot.phase === 'ok' ? (
          <img src={snapshot.src} alt="" />
        ) : (
          <span className="empty">
            <Icon name="computer" size={22} />
            {shown}
          </span>
        )}
        <span className="dk-enlarge">
          <Icon name="fullscreen" />
        </span>
      </button>
      <div className="dk-about">
        {children}
        {isUnsupported && <p className="dk-note">{t(texts.unsupportedNote)}</p>}
        <div className="dk-acts">
          <Button variant="primary" data-tip={blocked} {...press}>
            <Icon name="computer" />
            {t(texts.openDesktop)}
          </Button>
          {extra}
        </div>
      </div>
      {isOpen && (
        <DesktopFullView
          desk={desk}
          onClose={() => setIsOpen(false)}
          onSubscribe={() => void requireVm()}
        />
      )}
    </section>
  );
}
