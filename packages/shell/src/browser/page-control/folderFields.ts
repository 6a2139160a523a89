import { watchFolderFields } from '../page/folderFields.ts';
import { createReportQueue } from '../page/reportQueue.ts';
import { sourceOfCall } from '../page/source.ts';
import type { Session } from '../protocol.ts';

/** The script is kept from the page's own by a world of this name. */
const WORLD = 'shell-folders';

export function installFolderFields(session: Session): Promise<unknown> {
  return session.send('Page.addScriptToEvaluateOnNewDocument', {
    source: sourceOfCall(watchFolderFields, createReportQueue),
    worldName: WORLD,
    runImmediately: true,
  });
}

/**
 * Picks for the fields of the main frame's current document that want a folder, until it goes. A frame's
 * field can't be filled with one, so it is dropped there: pages take it as if the user had done so.
 */
export async function fillFolderFields(
  session: Session,
  mainFrameId: string,
  pickFolder: (title: string) => Promise<string | null>,
): Promise<void> {
  try {
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', {
      frameId: mainFrameId,
      worldName: WORLD,
    });
    const evaluate = async (expression: string): Promise<unknown> => {
      const script = { expression, contextId, awaitPromise: true, userGesture: true };
      const answer = await session.send('Runtime.evaluate', { ...script, returnByValue: true });
      if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.text);
      return answer.result.value;
    };
    for (;;) {
      const [title] = (await evaluate('folderFields.nextWishes()')) as [string];
      try {
        const folder = await pickFolder(title);
        const place = (await evaluate('folderFields.place()')) as { x: number; y: number };
        if (folder !== null) await drop(session, place, folder);
      } catch {
        // Some desktops have no dialog that the host could open.
        await evaluate('folderFields.pickByBrowser()');
      }
    }
  } catch {
    // The document has gone; the next one starts anew.
  }
}

async function drop(session: Session, place: { x: number; y: number }, file: string) {
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, ...place, data });
  }
}
