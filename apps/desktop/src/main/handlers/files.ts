/*
 * Answers requests about files, clipboard images and screen captures. What touches the disk here
 * goes through the grants: a path is looked at after they have given its real path. Uploads and
 * copies go to their own services, which are also asked to cancel them by the same id. For a local
 * reference, the helper is given as a function that prepares the session.
 */
import { stat } from 'node:fs/promises';
import type { FileStat, ScreenCaptureResult } from '@qd/core/ipc/records.ts';
import type { System } from '@qd/shell/system.ts';
import type { Grants } from '../files/grants.ts';
import { localRef } from '../files/localRef.ts';
import type { LocalServices } from '../localServices.ts';
import type { PasteFolder } from '../files/pasteFolder.ts';
import type { PasteWatch } from '../files/pasteWatch.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface FileHandlerOptions extends Pick<
  LocalServices,
  'helper' | 'uploader' | 'attachCopier'
> {
  system: Pick<System, 'clipboardImage'>;
  grants: Grants;
  pasteFolder: Pick<PasteFolder, 'save'>;
  pasteWatch: Pick<PasteWatch, 'hasPasted'>;
  captureScreen: () => Promise<ScreenCaptureResult>;
  /** The user's home folder. */
  home: string;
}

const STAT_CONCURRENCY = 16;

/** Where attachments come from, and how they reach a session. */
export function fileHandlers(
  options: FileHandlerOptions,
): HandlersOf<'files' | 'clipboard' | 'screen'> {
  const { helper, uploader, attachCopier, system, grants, pasteFolder, captureScreen } = options;
  const prepare = (sessionId: string) =>
    helper.request('local_exec.prepare', { session_id: sessionId });

  /** Null for a file that is missing or not for the page to know of. */
  async function statOf(path: string): Promise<FileStat | null> {
    const real = await grants.granted(path);
    // A file that vanishes after the grant check becomes null here, so it does not fail the whole
    // request.
    const stats = real === null ? null : await stat(real).catch(() => null);
    // Gives back the path as asked for, so that the page can match it to its request.
    return stats && { path, size: stats.size, isDir: stats.isDirectory() };
  }

  return {
    async 'files:stat'({ paths }) {
      const stats: (FileStat | null)[] = [];
      // For 40 paths the rounds start at 0, 16 and 32, the last with 8 paths. A round ends before
      // the next begins, and Promise.all keeps its order, so the answers follow the request.
      for (let start = 0; start < paths.length; start += STAT_CONCURRENCY) {
        const batch = paths.slice(start, start + STAT_CONCURRENCY);
        stats.push(...(await Promise.all(batch.map(statOf))));
      }
      return stats.filter((entry) => entry !== null);
    },
    'files:upload': (file) => uploader.upload(file),
    'files:uploadBytes': (image) => uploader.uploadBytes(image),
    'files:cancelUpload': ({ id }) => uploader.cancel(id),
    'files:copyLocal': ({ id, sessionId, path }) => attachCopier.copy(id, sessionId, path),
    'files:copyBytes': ({ id, sessionId, ...file }) => attachCopier.copy(id, sessionId, file),
    'files:cancelCopy': ({ id }) => attachCopier.cancel(id),
    'files:localRef': ({ sessionId, path }) =>
      localRef({ prepare, home: options.home, granted: grants.granted }, sessionId, path),
    async 'clipboard:saveImage'() {
      // Comes before the clipboard is read, so its content stays untouched until the user has
      // pasted.
      if (!(await options.pasteWatch.hasPasted())) return null;
      const png = await system.clipboardImage();
      // Without an image nothing is written, and the empty value itself is the answer.
      return png && pasteFolder.save(png);
    },
    'screen:capture': captureScreen,
  };
}
