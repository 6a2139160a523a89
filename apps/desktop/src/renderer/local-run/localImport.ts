/*
 * Joins the local program, which lists the sessions on this computer, to the host's bridge, which
 * stages and uploads them. `scan` asks for two lists and merges them; the failure of the first is
 * fatal, that of the Codex list is not. Staging gives back a record or throws a `StagingError`
 * with a text for the user, while the remaining bridge calls pass their failures on unchanged.
 */
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { StagedImport } from '@qd/core/ipc/records.ts';
import type { LocalImportPort, LocalSessionList } from '@qd/core/platform/localImport.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import type { Language } from '@qd/core/text.ts';
import { isHostDown, prepareErrorText, scanErrorText } from './importErrors.ts';
import { mergeSessionLists, parseSessionList } from './localSessions.ts';

/** A session could not be made ready for the upload. */
class StagingError extends Error {
  override name = 'StagingError';
  /** A restart of the local execution program may help. */
  readonly hostDown: boolean;

  /**
   * The original failure stays as `cause`, since the message keeps at most its code.
   */
  constructor(cause: unknown, language: Language) {
    super(prepareErrorText(cause, language), { cause });
    this.hostDown = isHostDown(cause);
  }
}

/** Without a bridge, sessions can be listed but not imported. */
export function createLocalImport(
  helper: Pick<HelperPort, 'request'>,
  bridge?: DesktopBridge,
  language: () => Language = () => 'zh',
): LocalImportPort {
  async function scan(): Promise<LocalSessionList> {
    const listing = helper.request('session_import.list');
    // Sent before the first answer is awaited, so the two requests overlap. The rejection is
    // handled right here: a failure becomes no list at all and can't fail the scan.
    const codexLists = helper
      .request('session_import.list', { source: 'codex' })
      .then(codexListIn, () => []);
    const answer = await listing.catch((cause: unknown) => {
      throw new Error(scanErrorText(cause, language()), { cause });
    });
    return mergeSessionLists([parseSessionList(answer), ...(await codexLists)]);
  }

  // Takes the call already under way, so `prepare` and `pack` share one translation of failures.
  // The language is read only on failure.
  async function stage(staging: Promise<StagedImport>): Promise<StagedImport> {
    try {
      return await staging;
    } catch (error) {
      throw new StagingError(error, language());
    }
  }

  // The other methods are left out, not stubbed, so a caller can tell by their absence that
  // importing isn't possible.
  if (!bridge) return { scan };
  return {
    scan,
    prepare: (id) => stage(bridge.invoke('import:prepareLocal', { id })),
    pack: (id) => stage(bridge.invoke('import:packLocal', { id })),
    upload: (token, { originalSessionId, projectId } = {}) =>
      bridge.invoke('import:uploadLocal', {
        token,
        ...(originalSessionId && { originalSessionId }),
        ...(projectId && { projectId }),
      }),
    discard: (token) => bridge.invoke('import:discardLocal', { token }),
    pathHashes: (paths) => bridge.invoke('import:pathHashes', { paths }),
  };
}

/** An older program doesn't know Codex and may answer anything. */
function codexListIn(answer: unknown): LocalSessionList[] {
  try {
    const list = parseSessionList(answer);
    // Drops entries of other tools, which a program that ignores the `source` parameter would list
    // a second time.
    return [{ ...list, sessions: list.sessions.filter(({ source }) => source === 'codex') }];
  } catch {
    return [];
  }
}
