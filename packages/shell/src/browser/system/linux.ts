/*
 * Carries out the platform's tasks on Linux by way of the session's message bus where there is
 * one, and of command-line tools where it can't help. `startLinux` connects once and shares that
 * connection with notifications, tray and portal requests; it may be null, and each task deals
 * with that itself. Folder choice and screenshots both go through `askPortal`, which pairs a call
 * with the signal that later brings its answer. Scheme registrations wait for one another in a
 * single chain.
 */
import { execFile } from 'node:child_process';
import { readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import dbus from 'dbus-next';
import type { FolderOptions } from '../../window.ts';
import { sandboxFlags } from '../engine/browserProcess.ts';
import { findBrowser } from '../engine/findBrowser.ts';
import { type Bus, type BusTarget, connectBus } from './dbus.ts';
import { writeDesktopEntry } from './desktopEntry.ts';
import { launch } from './launch.ts';
import { linuxNotifications } from './linuxNotifications.ts';
import { createLinuxTray, TRAY_WATCHER } from './linuxTray.ts';
import type { Platform, PlatformOptions } from './platform.ts';

const run = promisify(execFile);

const PORTAL = {
  destination: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
};
const FILE_MANAGER: BusTarget = {
  destination: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
};

export async function startLinux(options: PlatformOptions): Promise<Platform> {
  const bus = await connectBus();
  // Kept for as long as the app runs, because each registration writes the whole entry anew and
  // must name the earlier schemes too.
  const schemes = new Set<string>();
  let registering: Promise<void> = Promise.resolve();

  return {
    async openExternal(url) {
      try {
        await open(url);
      } catch (error) {
        // No default browser, or one that refuses root. The app's own has a profile for the user, too.
        if (!/^https?:/.test(url)) throw error;
        await launch(findBrowser(), [...sandboxFlags, url]);
      }
    },
    openFile: open,
    async showFile(file) {
      try {
        // Thrown to reach the fallback below, which opens the folder around the file instead of
        // marking the file in it.
        if (!bus) throw new Error('There is no message bus.');
        await bus.call(FILE_MANAGER, 'ShowItems', 'ass', [[pathToFileURL(file).href], '']);
      } catch {
        await open(path.dirname(file));
      }
    },
    async pickFolder(folder, explain) {
      // The dialogs have room for one text. With both, the message is shown first by `explain`;
      // with one alone, that one becomes the dialog's title.
      if (folder.title && folder.message && !(await explain())) return null;
      const hasPortal = bus !== null && (await bus.hasOwner(PORTAL.destination));
      return hasPortal ? pickByPortal(bus, folder) : pickByZenity(folder);
    },
    showError: showErrorBox,
    notifications: linuxNotifications(bus, options),
    hasTrayArea: async () => bus !== null && bus.hasOwner(TRAY_WATCHER.destination),
    createTray: (tray) => createLinuxTray(bus, options.appId, tray),
    // Undefined leaves the capture to the caller, null says that the desktop gave no picture.
    captureScreen: async () =>
      bus && process.env.XDG_SESSION_TYPE === 'wayland' ? captureByPortal(bus) : undefined,
    registerScheme(scheme) {
      schemes.add(scheme);
      // One at a time: the desktop's tool writes the list of all the user's default programs anew, and two
      // at once empty it.
      const register = () => writeDesktopEntry([...schemes], options);
      // Goes on after a failure as well, or one failed registration would block all later ones.
      // The caller still gets the outcome of its own. The schemes are read when its turn comes, so
      // it may already write ones added after it.
      registering = registering.then(register, register);
      return registering;
    },
  };
}

const open = (target: string): Promise<void> => launch('xdg-open', [target]);

/** Desktops bring one of these along. */
async function showErrorBox(title: string, text: string): Promise<void> {
  try {
    // Each text is joined to its option, so that one beginning with a dash isn't taken for another
    // option.
    await launch('zenity', ['--error', '--no-markup', `--title=${title}`, `--text=${text}`]);
  } catch (error) {
    // Only a missing zenity leads to kdialog. One that ran and failed is reported as it is.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    await launch('kdialog', ['--title', title, '--error', text]);
  }
}

interface PortalRequest {
  service: 'FileChooser' | 'Screenshot';
  member: string;
  /** Only for requests that have one. */
  title?: string;
  options: Record<string, dbus.Variant>;
}

/** Asks the user by way of the desktop. Null: cancelled. */
async function askPortal(
  bus: Bus,
  { service, member, title, options }: PortalRequest,
): Promise<Record<string, dbus.Variant> | null> {
  requestCount += 1;
  const token = `qd${process.pid}_${requestCount}`;
  // The connection's unique name, such as `:1.42`, which makes the sender `1_42`. With process
  // 4321 and its first request, the answer comes from
  // `/org/freedesktop/portal/desktop/request/1_42/qd4321_1`.
  const { name } = bus.connection as unknown as { name: string };
  const sender = name.slice(1).replaceAll('.', '_');
  const answer = Promise.withResolvers<Record<string, dbus.Variant> | null>();
  // Before the call, which may return later than the answer.
  const stopListening = bus.onSignal(
    {
      interface: 'org.freedesktop.portal.Request',
      path: `${PORTAL.path}/request/${sender}/${token}`,
      member: 'Response',
    },
    ([code, results]) =>
      answer.resolve(code === 0 ? (results as Record<string, dbus.Variant>) : null),
  );
  try {
    await bus.call(
      { ...PORTAL, interface: `org.freedesktop.portal.${service}` },
      member,
      title === undefined ? 'sa{sv}' : 'ssa{sv}',
      [
        '',
        ...(title === undefined ? [] : [title]),
        { ...options, handle_token: new dbus.Variant('s', token) },
      ],
    );
    // Without a time limit, since the user may leave the dialog open. A failed call skips this and
    // still stops listening.
    return await answer.promise;
  } finally {
    stopListening();
  }
}

/**
 * Shared by all requests of the process, so that two open at once listen on different paths.
 */
let requestCount = 0;

async function pickByPortal(bus: Bus, folder: FolderOptions): Promise<string | null> {
  const title = folder.title ?? folder.message ?? '';
  const options = {
    directory: new dbus.Variant('b', true),
    modal: new dbus.Variant('b', true),
    ...(folder.buttonLabel && { accept_label: new dbus.Variant('s', folder.buttonLabel) }),
  };
  const request = { service: 'FileChooser', member: 'OpenFile', title, options } as const;
  const results = await askPortal(bus, request);
  // A cancelled request has null results, which become an empty list here and null below.
  const uris = (results?.uris?.value ?? []) as string[];
  return uris[0] === undefined ? null : fileURLToPath(uris[0]);
}

/** Wayland lets no program read the screen by itself. */
async function captureByPortal(bus: Bus): Promise<Uint8Array | null> {
  const options = { interactive: new dbus.Variant('b', false) };
  const request = { service: 'Screenshot', member: 'Screenshot', options } as const;
  const results = await askPortal(bus, request);
  if (!results?.uri) return null;
  const file = fileURLToPath(results.uri.value as string);
  // Read to the end before the file goes. If reading fails, the picture stays where it is.
  const picture = await readFile(file);
  // The desktop leaves it among the user's pictures.
  await rm(file, { force: true });
  return picture;
}

const ZENITY_CANCELLED = 1;

async function pickByZenity({ title, message }: FolderOptions): Promise<string | null> {
  const heading = title ?? message;
  const titleArgs = heading ? [`--title=${heading}`] : [];
  try {
    const { stdout } = await run('zenity', ['--file-selection', '--directory', ...titleArgs]);
    // Takes off just the newline that zenity adds, as a folder's name may itself end in spaces.
    return stdout.replace(/\n$/, '') || null;
  } catch (error) {
    // A number when zenity ran and ended with it, the text `ENOENT` when there is no such program.
    const { code } = error as { code?: unknown };
    if (code === ZENITY_CANCELLED) return null;
    if (code !== 'ENOENT') throw error;
    // Pages know the code, and tell the user what to do.
    const message = 'This desktop has no dialog for folders. Install a desktop portal or zenity.';
    throw new Error(`NO_FOLDER_DIALOG: ${message}`, { cause: error });
  }
}
