import { findPrograms, openScreen, type Screen, type ScreenPrograms } from './screen.ts';

export interface ScreensOptions {
  /** What the browser of a workspace's screen shows. */
  findPage: (workspaceId: string) => Promise<string>;
  /** Whether somebody looks at it right now. */
  isWatched: (workspaceId: string) => boolean;
  now: () => number;
  log: (line: string) => void;
  env: NodeJS.ProcessEnv;
}

/** A screen that nobody looks at ends after this time. */
const UNUSED_MS = 60_000;
const CHECK_MS = 5_000;

export type Screens = ReturnType<typeof createScreens>;

/** The screens of all workspaces, each from the first use until a minute after the last. */
export function createScreens({ findPage, isWatched, now, log, env }: ScreensOptions) {
  const screens = new Map<string, { screen: Promise<Screen>; usedAt: number }>();
  const running = new Map<string, Screen>();
  const check = setInterval(endUnused, CHECK_MS).unref();
  const programs = findPrograms(env);
  let isMissingTold = false;
  let isClosed = false;

  function endUnused(): void {
    for (const [workspaceId, kept] of screens) {
      if (isWatched(workspaceId)) kept.usedAt = now();
      else if (now() - kept.usedAt > UNUSED_MS) end(workspaceId);
    }
  }

  function end(workspaceId: string): void {
    screens.delete(workspaceId);
    running.get(workspaceId)?.end();
    running.delete(workspaceId);
  }

  async function start(workspaceId: string, found: ScreenPrograms) {
    const page = await findPage(workspaceId);
    if (isClosed) throw new Error('The service ends');
    const screen = openScreen({ programs: found, page, onLost: () => end(workspaceId) });
    running.set(workspaceId, screen);
    await screen.ready;
    return screen;
  }

  return {
    /** Whether this machine can show a desktop. The log names what it lacks, once. */
    canShow(): boolean {
      if (!('missing' in programs)) return true;
      if (!isMissingTold) {
        log(
          `The cloud server has no desktop here. To have one, install ${programs.missing.join(' and ')}.`,
        );
      }
      isMissingTold = true;
      return false;
    },

    /** The workspace's screen, started where it isn't; the promise settles once it can be shown. */
    open(workspaceId: string): Promise<Screen> {
      const kept = screens.get(workspaceId);
      if (kept) {
        kept.usedAt = now();
        return kept.screen;
      }
      if ('missing' in programs) return Promise.reject(new Error('No programs for a screen'));
      const screen = start(workspaceId, programs);
      screens.set(workspaceId, { screen, usedAt: now() });
      screen.catch((error: unknown) => {
        if (!isClosed) log(`desktop: ${String(error)}`);
        end(workspaceId);
      });
      return screen;
    },

    find: (workspaceId: string) => running.get(workspaceId),

    /** Ends everything at once, so that it can also run when the process exits. */
    close(): void {
      isClosed = true;
      clearInterval(check);
      for (const workspaceId of running.keys()) end(workspaceId);
    },
  };
}
