import type { DesktopRouteEvent } from '@qd/core/realtime/relayWatch.ts';
import { useEffect, useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { isWideLayout } from '#kit/ui/index.ts';
import { serverTexts as texts } from '../serverTexts.ts';
import { useDesktopServer } from './desktopServer.ts';
import type { Desk, DeskConnection } from './desk.ts';
import { NO_FRAMES } from './deskFrames.ts';
import { DeskMachine, type DeskState } from './deskMachine.ts';
import { pageDeskMemory } from './deskMemory.ts';

export interface DesktopOptions {
  /** Watches, unless this page has control already. */
  viewOnly?: boolean;
}

/** Connects a view to the cloud server's desktop while `active`. */
export function useDesktop(active: boolean, { viewOnly = false }: DesktopOptions = {}): Desk {
  const t = useT();
  const { workspaceId, ready } = useDesktopServer();
  const { api, realtime } = useAppServices();
  const isOpen = active && ready;

  const machine = useMemo(
    () =>
      new DeskMachine({
        workspaceId,
        viewOnly,
        realtime,
        memory: pageDeskMemory,
        call: api.call,
        clock: sharedScheduler(),
        isWide: isWideLayout,
        onRoute: logDesktopRoute,
      }),
    [workspaceId, viewOnly, api, realtime],
  );
  useEffect(() => {
    if (!isOpen) return undefined;
    const receive = (event: MessageEvent) => machine.frames.receive(event);
    const leave = () => machine.leavePage();
    window.addEventListener('message', receive);
    window.addEventListener('pagehide', leave);
    machine.connect();
    return () => {
      window.removeEventListener('message', receive);
      window.removeEventListener('pagehide', leave);
      machine.stop();
    };
  }, [isOpen, machine]);

  const state = useStore(machine.store);
  const operations = useMemo(() => operationsOf(machine, isOpen), [machine, isOpen]);
  return useMemo(() => {
    if (isOpen) return { ...operations, ...viewOf(state, t) };
    const { conn, frame } = NO_FRAMES;
    return { ...operations, phase: ready ? 'idle' : 'none', starting: false, conn, frame };
  }, [operations, state, isOpen, ready, t]);
}

type DeskOperations = Pick<
  Desk,
  'connect' | 'take' | 'release' | 'retry' | 'frameLoaded' | 'registerFrame' | 'linkUsed' | 'renew'
>;

function viewOf(
  { connection, conn, frame, notice, isCrowded }: DeskState,
  t: Translate,
): Omit<Desk, keyof DeskOperations> {
  return {
    ...connection,
    conn,
    frame,
    starting: isStarting(connection),
    error: connection.phase === 'error' ? t(connection.error) : undefined,
    ...(notice && {
      notice: t(notice),
      noticeMsg: notice,
    }),
    ...(isCrowded && { failedHint: t(texts.tooManyViews) }),
  };
}

/** A desktop that has been up in this view may well start again without the view's losing sight. */
function isStarting(connection: DeskConnection): boolean {
  if (connection.phase === 'connecting') return connection.starting === true;
  return (
    connection.phase === 'on' && connection.status?.state === 'starting' && !connection.hasBeenReady
  );
}

function operationsOf(machine: DeskMachine, isOpen: boolean): DeskOperations {
  return {
    connect: () => {
      if (isOpen) machine.connect();
    },
    take: () => machine.take(),
    release: () => machine.release(),
    retry: () => machine.retry(),
    frameLoaded: (number) => machine.frames.loaded(number),
    registerFrame: (number, frame) => machine.frames.register(number, frame),
    linkUsed: () => machine.frames.linkUsed(),
    renew: () => machine.frames.renew(),
  };
}

function logDesktopRoute(event: DesktopRouteEvent): void {
  console.info(`[desktop-route] ${JSON.stringify(event)}`);
}
