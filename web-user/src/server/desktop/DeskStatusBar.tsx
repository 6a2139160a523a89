/*
 * Draws the connection's state as a dot, a text and a reconnect button, all worked out from the
 * desk it is given, so it holds no state of its own.
 */
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, IconButton } from '#kit/ui/index.ts';
import type { Desk } from '../desktop-connection/index.ts';
import { isLive, statusText } from './deskStates.ts';

export interface DeskStatusBarProps {
  desk: Desk;
  latency?: number | null;
}

/** How the connection stands, and a way to make it anew. */
export function DeskStatusBar({ desk, latency }: DeskStatusBarProps) {
  const t = useT();
  const { phase, failed } = desk;
  if (phase === 'none') return null;
  // Yields `false` in phases that are neither live nor failed, such as connecting, so the dot then
  // has just its base class.
  const dot = isLive(desk) ? 'on' : phase === 'error' && 'off';
  return (
    <div className="dk-status">
      <i className={classNames('dk-dot', dot)} />
      <span>{statusText(desk, t, latency)}</span>
      <IconButton
        label={t(commonWords.reconnect)}
        icon="refresh"
        size="sm"
        disabled={phase === 'connecting' || phase === 'unsupported' || failed}
        onClick={() => desk.connect()}
      />
    </div>
  );
}
