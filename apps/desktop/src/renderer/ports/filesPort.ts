/*
 * Gives the interface the host's file dialogs, uploads and local copies. `createTransfers`
 * supplies each upload or copy with an id and takes its progress listener and signal; the
 * callbacks here make the host call with that id. The methods that start from a `File` exist only
 * if the bridge can look up paths.
 */
import { abortable } from '@qd/core/abortable.ts';
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { FilesPort } from '@qd/core/platform/ports.ts';
import { HttpAbortError } from '@qd/core/runtime.ts';
import type { SendToHost } from './hostSender.ts';
import { createTransfers } from './transfers.ts';

export function createFilesPort(bridge: DesktopBridge, send: SendToHost): FilesPort {
  // `pathForFile` is optional in the bridge, which decides below how much the port offers.
  const { invoke, pathForFile } = bridge;
  const { upload, copy } = createTransfers(bridge, send);

  const files: FilesPort = {
    pickFolder: () => invoke('dialog:pickFolder'),
    revealInFinder: (path) => invoke('shell:revealInFinder', { path }),
    openInEditor: (path) => invoke('shell:openInEditor', { path }),
    statLocal: (paths) => invoke('files:stat', { paths }),
    captureScreen: () => invoke('screen:capture'),
    uploadLocal: (source, onProgress, signal) =>
      upload(
        (id) => abortable(invoke('files:upload', { id, ...source }), signal),
        onProgress,
        signal,
      ),
    uploadBytes: (source, onProgress, signal) =>
      upload(
        (id) => abortable(invoke('files:uploadBytes', { id, ...source }), signal),
        onProgress,
        signal,
      ),
  };
  // Without paths the interface uploads through the page.
  if (!pathForFile) return files;

  return {
    ...files,
    // An empty path becomes `undefined`, so callers need to test for one value only.
    pathOf: async (file) => (await pathForFile(file)) || undefined,
    async localRef(sessionId, file) {
      const path = await pathForFile(file);
      return path
        ? invoke('files:localRef', { sessionId, path })
        : { ok: false, reason: 'no_path' };
    },
    async copyLocal(sessionId, file, onProgress, signal) {
      // Checked before the lookup, so that a cancelled copy doesn't read the file.
      if (signal?.aborted) throw new HttpAbortError();
      const path = await pathForFile(file);
      // One that was kept over a restart lies nowhere, and can still be read.
      const data = path ? undefined : await file.bytes().catch(() => undefined);
      // Reached when reading failed too. An empty file passes, since an array of no bytes is still
      // truthy.
      if (!path && !data) return { ok: false, reason: 'no_path' };

      return copy(
        async (id) => {
          // `data` is set only when there is no path, so it alone decides which call is made.
          const copied = data
            ? invoke('files:copyBytes', { id, sessionId, name: file.name, data })
            : invoke('files:copyLocal', { id, sessionId, path });
          // Unlike an upload, a cancelled copy ends once the host has removed what it had made.
          await Promise.allSettled([copied]);
          // `allSettled` swallows a failure, so the promise is handed on here for its error or
          // result to reach the caller.
          return abortable(copied, signal);
        },
        onProgress,
        signal,
      );
    },
  };
}
