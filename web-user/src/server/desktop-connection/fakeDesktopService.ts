import type { DesktopLink, DesktopStatus, OpenDesktopRequest } from '@qd/contracts/desktop.ts';
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import type { Services } from '#app/services/services.ts';
import { DeskMachine, type DeskMachineOptions } from './deskMachine.ts';
import { createDeskMemory } from './deskMemory.ts';

const ORIGIN = 'https://desk.example';

/** A service with one desktop, and the views of a page that look at it. */
export function startFakeDesktop() {
  const scheduler = createFakeScheduler();
  const userEvents = createListeners<SocketEvent>();
  const memory = createDeskMemory(scheduler.now);
  const status: DesktopStatus = { state: 'ready', control_epoch: 0, running_tasks: 0 };
  /** Failures of the next calls, by operation. */
  const failures: Record<string, unknown[]> = {};
  /** Calls that wait for the test to let them go on, by operation. */
  const gates: Record<string, Promise<void>> = {};
  const calls: string[] = [];
  let linkCount = 0;

  const answers: Record<string, (request: OpenDesktopRequest) => unknown> = {
    'preview.GetDesktopStatus': () => ({ ...status }),
    'preview.OpenDesktop': ({ mode, route }): DesktopLink => {
      linkCount += 1;
      const url = `${ORIGIN}/desktop?ticket=${linkCount}`;
      if (mode === 'control') grant(true);
      return {
        url,
        route: route ?? 'relay',
        ...(mode === 'control' && { control_epoch: status.control_epoch }),
      };
    },
    'preview.ReleaseDesktopControl': () => {
      delete status.controller;
      return {};
    },
  };

  function grant(self: boolean): void {
    status.control_epoch = (status.control_epoch ?? 0) + 1;
    status.controller = { self };
  }

  async function call(operation: string, request: OpenDesktopRequest): Promise<unknown> {
    const short = operation.replace(/^preview\.(Get)?Desktop|^preview\./, '');
    calls.push('mode' in request ? `${short} ${request.mode}` : short);
    const failure = failures[operation]?.shift();
    if (failure) throw failure;
    // Questions take their time on the way there, all else on the way back.
    if (operation === 'preview.GetDesktopStatus') await gates[operation];
    const answer = answers[operation]?.(request);
    await gates[operation];
    return answer;
  }

  function open(options: Partial<DeskMachineOptions> = {}) {
    const desk = new DeskMachine({
      ...{ workspaceId: 'w1', viewOnly: false, isWide: () => true, clock: scheduler, memory },
      call: call as Services['call'],
      realtime: { open: () => {}, onUserEvent: userEvents.add },
      ...options,
    });
    desk.connect();
    return desk;
  }

  return {
    scheduler,
    memory,
    status,
    failures,
    gates,
    open,
    /** Somebody takes control in another window. */
    takeOver: () => grant(true),
    /** Tells every window that control has changed. */
    tellControl: () =>
      userEvents.emit({ type: 'desktop.control_changed', payload: { workspace_id: 'w1' } }),
    /** What was asked since the last look. */
    takeCalls: () => calls.splice(0),
  };
}

/** The frames of a desk as a page would draw them. */
export function drawFrames({ frames, store }: DeskMachine) {
  const windows = new Map<number, Window>();
  const state = () => store.getState().frame;

  /** Adds and removes frames as the desk has them. */
  function draw(): void {
    const numbers = state().layers.map(({ number }) => number);
    for (const number of numbers) {
      if (windows.has(number)) continue;
      const contentWindow = { number } as unknown as Window;
      windows.set(number, contentWindow);
      frames.register(number, { contentWindow });
    }
    for (const number of windows.keys()) {
      if (numbers.includes(number)) continue;
      windows.delete(number);
      frames.register(number, null);
    }
  }

  /** The page in the newest frame, or in another, tells something. */
  function post(data: unknown, number = state().nonce, origin = ORIGIN): void {
    draw();
    frames.receive({ data, origin, source: windows.get(number) ?? null });
  }

  return {
    draw,
    post,
    /** The newest frame loads, and its page says that it is connected. */
    connect(): void {
      draw();
      frames.loaded(state().nonce);
      post({ action: 'connection_state', value: 'connected' });
    },
    load(): void {
      draw();
      frames.loaded(state().nonce);
    },
    number: () => state().nonce,
    /** The tickets of all frames, and which of them is in view. */
    view: () => {
      const { layers, committed } = state();
      const ticketOf = (url: string) => Number(URL.parse(url)?.searchParams.get('ticket'));
      return {
        tickets: layers.map(({ url }) => ticketOf(url)),
        live: layers
          .filter(({ number }) => number === committed)
          .map(({ url }) => ticketOf(url))[0],
      };
    },
  };
}
