/*
 * Lays a desktop over the window as a modal dialog, with a bar of facts and actions above the
 * screen. The desk comes from the caller, so the connection can outlive this view. Closing is just
 * a call of `onClose`: the view has no open flag and stays until the caller stops rendering it.
 */
import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { useWindowState } from '#app/frame/useWindowState.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon, useModal } from '#kit/ui/index.ts';
import { serverTexts as texts } from '../serverTexts.ts';
import type { Desk } from '../desktop-connection/index.ts';
import './desktop.css';
import { DeskControlActions } from './DeskControlActions.tsx';
import { DeskScreen } from './DeskScreen.tsx';
import { controlSummary, joinFacts } from './deskStates.ts';
import { DeskStatusBar } from './DeskStatusBar.tsx';

export interface DesktopFullViewProps {
  desk: Desk;
  subtitle?: string;
  extra?: ReactNode;
  onClose: () => void;
  onSubscribe: () => void;
  sessionId?: string;
}

/**
 * Pixels between the window's own buttons and the title. With buttons at x 12 and 52 wide, the
 * bar's padding is 12 + 52 + 22 = 86.
 */
const AFTER_LIGHTS = 22;

/** The desktop over the whole window. */
export function DesktopFullView({
  desk,
  subtitle,
  extra,
  onClose,
  onSubscribe,
  sessionId,
}: DesktopFullViewProps) {
  const t = useT();
  const lights = useWindowState()?.trafficLights;
  const modal = useModal({
    onClose,
    // Finds the exit button by its class, so `dk-exit` has to stay on that button for the focus to
    // land there.
    focus: (dialog) => dialog.querySelector<HTMLElement>('.dk-exit')?.focus(),
  });
  const isOn = desk.phase === 'on';
  // `joinFacts` drops what is empty or false, so before the desk is on only the subtitle is left.
  const facts = joinFacts(subtitle, isOn && controlSummary(desk.status, desk.ctl?.epoch, t));

  // Rendered into the body, so the layout of the component that opens it doesn't confine the
  // dialog.
  return createPortal(
    <dialog {...modal} className="dk-full" aria-label={t(texts.fullScreenLabel)}>
      <header
        className="dk-bar"
        style={{ paddingLeft: lights ? lights.x + lights.width + AFTER_LIGHTS : undefined }}
      >
        <Icon name="computer" />
        <b>{t(texts.title)}</b>
        <small className="cut">{facts}</small>
        <span className="sp" />
        <DeskStatusBar desk={desk} />
        <DeskControlActions desk={desk} />
        {extra}
        <Button
          variant="ghost"
          className="dk-exit"
          aria-label={t(commonWords.exitFullScreen)}
          onClick={onClose}
        >
          <Icon name="fullscreen-exit" />
          <span>{t(commonWords.exitFullScreen)}</span>
        </Button>
      </header>
      <DeskScreen desk={desk} onSubscribe={onSubscribe} sessionId={sessionId} />
    </dialog>,
    document.body,
  );
}
