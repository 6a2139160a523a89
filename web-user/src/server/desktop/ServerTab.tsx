/*
 * Shows a chat's desktop in a drawer tab, with its connection state and the server's facts below.
 * One desk, made here, serves both the tab and the full view, so going full screen doesn't ask for
 * a second connection. While `isFull` is set, the tab gives up its screen and control buttons to
 * the full view and shows a note in their place. The small hooks at the end work out the region
 * and system texts from the server context and the subscription.
 */
import { selectSession } from '@qd/core/stores/sessions.ts';
import { useState } from 'react';
import { useSubscription } from '#account/plus/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { regionName } from '#kit/regions/index.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { Icon, IconButton } from '#kit/ui/index.ts';
import { serverTexts as texts } from '../serverTexts.ts';
import { useDesktopServer, useDesktop } from '../desktop-connection/index.ts';
import { DeskControlActions } from './DeskControlActions.tsx';
import { DeskScreen } from './DeskScreen.tsx';
import { joinFacts } from './deskStates.ts';
import { DeskStatusBar } from './DeskStatusBar.tsx';
import './desktop.css';
import { DesktopFullView } from './DesktopFullView.tsx';
import { useGeoLatency } from './useGeoLatency.ts';

export interface ServerTabProps {
  sessionId: string;
  /** Takes control when nobody has it. */
  takeover: boolean;
  /**
   * Switches the desk on and off, lets the latency be measured and marks the section for
   * shortcuts.
   */
  active: boolean;
}

/** The cloud server's desktop beside a chat, and what kind of server it is. */
export function ServerTab({ sessionId, takeover, active }: ServerTabProps) {
  const t = useT();
  const server = useDesktopServer();
  const { hasEnv, ready, envGeo, envEgressIp, requireVm } = server;
  // `takeover` is the reverse of view-only: a tab that wasn't asked to take control just watches.
  const desk = useDesktop(active, { viewOnly: !takeover });
  // Measured while the tab is active and its server exists and is ready. In other cases nothing is
  // asked.
  const latency = useGeoLatency(envGeo, active && hasEnv && ready);
  // Decides where the screen is mounted, in the tab or in the full view, so that it is in one
  // place at a time.
  const [isFull, setIsFull] = useState(false);
  const title = useStore(useAppServices().stores.sessions, selectSession(sessionId))?.title;
  const region = useRegionLabel();
  const system = useSystemText();
  // Called without an action, since there is nothing to run afterwards, and the answer isn't
  // needed.
  const subscribe = () => void requireVm();

  return (
    // Shortcuts find their buttons by the attribute, and open the view where there is none in sight.
    <section
      className="dk-tab"
      aria-label={t(texts.title)}
      data-server-view={active ? '' : undefined}
    >
      <header>
        <Icon name="computer" />
        <b>{t(texts.title)}</b>
        {hasEnv && <small className="cut">Linux · {region}</small>}
        <span className="sp" />
        {!isFull && <DeskControlActions desk={desk} small />}
        {desk.phase !== 'none' && (
          <IconButton
            label={t(texts.viewFullScreen)}
            icon="fullscreen"
            disabled={desk.phase !== 'on'}
            onClick={() => setIsFull(true)}
          />
        )}
      </header>
      {isFull ? (
        <div className="dk-empty empty">{t(texts.openInFullScreen)}</div>
      ) : (
        <DeskScreen
          desk={desk}
          sessionId={sessionId}
          onExpand={() => setIsFull(true)}
          onSubscribe={subscribe}
        />
      )}
      <DeskStatusBar desk={desk} latency={latency} />
      {hasEnv && (
        <>
          <dl className="dk-facts">
            <dt>{t(texts.system)}</dt>
            <dd>{system}</dd>
            {envEgressIp && (
              <>
                <dt>{t(texts.egressIp)}</dt>
                <dd>
                  <code>{envEgressIp}</code>
                </dd>
              </>
            )}
            <dt>{t(texts.region)}</dt>
            <dd>{region}</dd>
          </dl>
          <button type="button" className="dk-manage" onClick={server.manage}>
            {t(texts.manageServer)}
          </button>
        </>
      )}
      {isFull && (
        <DesktopFullView
          desk={desk}
          sessionId={sessionId}
          subtitle={joinFacts(hasEnv && `Linux · ${region}`, title)}
          onClose={() => setIsFull(false)}
          onSubscribe={subscribe}
        />
      )}
    </section>
  );
}

function useRegionLabel(): string {
  const { region, envRegion, envRegionDisplay } = useDesktopServer();
  // The server's own region comes before the workspace's. The display name belongs to the server's
  // region, so it is left out when that is missing and the workspace's region stands in.
  return regionName(envRegion ?? region, useLang(), envRegion && envRegionDisplay);
}

function useSystemText(): string {
  const t = useT();
  // The flag keeps the subscription from being wanted while there is no server to describe.
  const { data: subscription } = useSubscription(useDesktopServer().hasEnv);
  const { os_image_label, vcpu, memory_gib } = subscription?.plan ?? {};
  // The size needs both numbers: with the processor count known but the memory missing, it is left
  // empty rather than half filled.
  const size = vcpu && memory_gib ? t(texts.specShort, { cpu: vcpu, ram: memory_gib }) : '';
  // Empty parts fall out, so an image label without a size stands alone. With neither of them the
  // text is plain "Linux".
  return joinFacts(os_image_label, size) || 'Linux';
}
