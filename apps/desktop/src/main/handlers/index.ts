/*
 * Joins the handlers of the single areas into the one object that answers the page's requests.
 * Every group is built from the same options object and takes from it what it needs, so services
 * named by several groups, such as the sign-in, are shared between them.
 */
import type { HostHandlers } from '@qd/core/ipc/calls.ts';
import { appHandlers, type AppHandlerOptions } from './app.ts';
import { authHandlers, type AuthHandlerOptions } from './auth.ts';
import { fileHandlers, type FileHandlerOptions } from './files.ts';
import { helperHandlers, type HelperHandlerOptions } from './helper.ts';
import { notifyHandlers, type NotifyHandlerOptions } from './notify.ts';
import { previewHandlers, type PreviewHandlerOptions } from './preview.ts';
import { projectHandlers, type ProjectHandlerOptions } from './projects.ts';
import { shellHandlers, type ShellHandlerOptions } from './shell.ts';
import { updateHandlers, type UpdateHandlerOptions } from './updates.ts';
import { windowHandlers, type WindowHandlerOptions } from './window.ts';

/**
 * An option that several groups name, such as system, is given once and must satisfy all of them.
 */
export type HandlerOptions = AppHandlerOptions &
  AuthHandlerOptions &
  FileHandlerOptions &
  HelperHandlerOptions &
  NotifyHandlerOptions &
  PreviewHandlerOptions &
  ProjectHandlerOptions &
  ShellHandlerOptions &
  UpdateHandlerOptions &
  WindowHandlerOptions;

/** The host's answer to every request channel. Sender and argument have been tested before. */
export function createHandlers(options: HandlerOptions): HostHandlers {
  // The return type makes a channel that no group answers a type error. Of two equal keys the
  // later spread would win silently, so a channel belongs in one group.
  return {
    ...appHandlers(options),
    ...authHandlers(options),
    ...fileHandlers(options),
    ...helperHandlers(options),
    ...notifyHandlers(options),
    ...previewHandlers(options),
    ...projectHandlers(options),
    ...shellHandlers(options),
    ...updateHandlers(options),
    ...windowHandlers(options),
  };
}
