/*
 * Answers the clients' calls for a desktop: a link to it, its status, a still picture, and handing
 * control back. Each call first checks that the workspace belongs to the caller. Those that need a
 * picture or a stream also require a running server and a screen that can be shown, and start the
 * screen if necessary. Screens, traffic, tickets and control come in as parts, so this code keeps
 * no state of its own.
 */
import type {
  DesktopLink,
  DesktopRefusal,
  DesktopSnapshot,
  DesktopStatus,
} from '@qd/contracts/desktop.ts';
import {
  owns,
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { requireText } from '../params.ts';
import { environments } from '../operations/workspace.ts';
import { desktops, tasksOn } from './control.ts';
import type { Screen } from './screen.ts';
import type { Screens } from './screens.ts';
import type { StreamPass } from './streams.ts';
import type { Traffic } from './traffic.ts';
import { PAGE_PATH } from './viewerPage.ts';

export interface DesktopParts {
  screens: Screens;
  traffic: Traffic;
  issue: (pass: StreamPass) => string;
  takeControl: (workspaceId: string, userId: string) => number;
  endControl: (workspaceId: string) => void;
}

/**
 * Seconds, sent as `retryAfter` when the screen has no picture yet.
 */
const ASK_AGAIN_S = 1;

/** The cloud server's desktop, as clients ask for it. */
export function desktopHandlers(parts: DesktopParts) {
  const { screens, traffic, issue, takeControl, endControl } = parts;

  /** The workspace that the call names, if its server runs and has a desktop. */
  function requireDesktop(params: Params, context: CallContext): string {
    const workspaceId = workspaceOf(params, context);
    // A workspace without an environment row counts as not running.
    if (environments(context.state).get(workspaceId)?.state !== 'running') {
      throw notReady('desktop_not_ready');
    }
    if (!screens.canShow()) throw notReady('runtime_outdated');
    return workspaceId;
  }

  // Turns any failure to start into one refusal that clients know, and keeps the original error as
  // its `cause`.
  async function openScreen(workspaceId: string): Promise<Screen> {
    return screens.open(workspaceId).catch((cause: unknown) => {
      throw Object.assign(notReady('desktop_failed'), { cause });
    });
  }

  return {
    async 'preview.OpenDesktop'(params, context): Promise<DesktopLink> {
      const workspaceId = requireDesktop(params, context);
      if (traffic.isUsedUp(workspaceId)) throw new ServiceError('LIMIT_EXCEEDED');
      // Comes before control is taken: if the screen can't start, whoever has control keeps it.
      const screen = await openScreen(workspaceId);
      // Anything but 'direct', including nothing at all, means the relay.
      const route = params.route === 'direct' ? 'direct' : 'relay';
      // Only a link for control gets an epoch. For a view it stays undefined, which is how the
      // streams tell the two apart.
      const epoch =
        params.mode === 'control' ? takeControl(workspaceId, context.user.user_id) : undefined;
      const isRelayed = route === 'relay';
      // Taken while the link travels. Without it the page is empty until the stream draws.
      const picture = screen.takePicture().catch(() => undefined);
      // The pass carries the promise of the picture, not the picture, so the link goes out without
      // waiting for it. Its failure was already turned into undefined, so it can't surface as an
      // unhandled rejection.
      const ticket = issue({ workspaceId, epoch, isRelayed, picture });
      return {
        url: `${context.origin}${PAGE_PATH}?ticket=${ticket}`,
        route,
        ...(epoch !== undefined && { control_epoch: epoch }),
      };
    },

    'preview.GetDesktopStatus'(params, context): DesktopStatus {
      // Asks only for ownership, not for a running server, so clients get a status even where
      // there is no desktop.
      const workspaceId = workspaceOf(params, context);
      const desktop = desktops(context.state).get(workspaceId);
      const tasks = tasksOn(context.state, workspaceId);
      // A state stored in the row wins over what this machine can show. `self` tells the caller
      // whether control is theirs without naming anyone else.
      return {
        state: desktop?.state ?? (screens.canShow() ? 'ready' : 'unknown'),
        ...(desktop?.controller && {
          controller: { self: desktop.controller.user_id === context.user.user_id },
        }),
        control_epoch: desktop?.control_epoch,
        running_tasks: tasks.length,
        running_task_list: tasks.map(({ session_id, title }) => ({ session_id, title })),
        ...traffic.of(workspaceId),
      };
    },

    async 'preview.GetDesktopSnapshot'(params, context): Promise<DesktopSnapshot> {
      const workspaceId = requireDesktop(params, context);
      const screen = await openScreen(workspaceId);
      const picture = await screen.takePicture();
      // The screen is open but has nothing to show yet. That passes, so the client is told to ask
      // again rather than that the desktop has failed.
      if (!picture) {
        throw Object.assign(new ServiceError('UPSTREAM_UNAVAILABLE'), { retryAfter: ASK_AGAIN_S });
      }
      return { content_type: 'image/png', image_base64: picture.toString('base64') };
    },

    'preview.ReleaseDesktopControl'(params, context): void {
      const workspaceId = workspaceOf(params, context);
      const { controller } = desktops(context.state).get(workspaceId) ?? {};
      // A call from somebody without control does nothing and raises no error, so a late or
      // repeated release can't end another user's grant.
      if (controller?.user_id === context.user.user_id) endControl(workspaceId);
    },
  } satisfies OperationHandlers;
}

function workspaceOf(params: Params, context: CallContext): string {
  const workspaceId = requireText(params, 'workspace_id');
  // Somebody else's workspace is answered as not found, rather than with a refusal that would
  // confirm it exists.
  if (!owns(context, workspaceId)) throw new ServiceError('NOT_FOUND');
  return workspaceId;
}

function notReady(reason: DesktopRefusal): ServiceError {
  return new ServiceError('ENV_NOT_READY', undefined, { reason });
}
