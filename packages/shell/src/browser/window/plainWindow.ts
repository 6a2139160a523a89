import { spawn } from 'node:child_process';
import { PAGE_ORIGIN } from '../../origin.ts';
import type { WindowOptions } from '../../window.ts';
import { sandboxFlags } from '../engine/browserProcess.ts';
import { withUtf8 } from '../engine/localeEnv.ts';
import { evaluateTrusted } from './evaluate.ts';
import type { NativeWindow } from './nativeWindow.ts';
import { showQuestionBox } from '../page/questionBox.ts';
import { sourceOfCall } from '../page/source.ts';
import type { Connection } from '../protocol.ts';
import { documentLoaded, type Targets } from '../engine/targets.ts';

export interface PlainWindowOptions {
  connection: Connection;
  targets: Targets;
  program: string;
  profile: string;
  isHeadless: boolean;
  title: string;
  partition: string;
  size: Pick<WindowOptions, 'width' | 'height'>;
}

const BOX_SIZE = { width: 460, height: 240 };

/** Opens a window that shows the app's page itself. Views above it are not to be had this way. */
export async function openPlainWindow(options: PlainWindowOptions): Promise<NativeWindow> {
  const { connection, targets } = options;
  const { targetId, url: startUrl } = await openEmptyWindow(options);
  const session = await targets.attach(targetId);
  if (process.platform !== 'linux') {
    // Elsewhere the browser shows the app's notifications, and there is no document but this one. Its
    // page may have the host show some anyway.
    connection.tell('Browser.setPermission', {
      permission: { name: 'notifications' },
      setting: 'granted',
      origin: PAGE_ORIGIN,
    });
  }
  return {
    top: { session, targetId },
    page: {
      connection,
      session,
      targetId,
      startUrl,
      isTop: true,
      reload: () => session.tell('Page.reload'),
      // Without views nothing in the window needs it.
      setMuted: () => {},
    },
    // The browser takes all this from the page.
    setTitle: () => {},
    setLook: () => {},
    focusPage: () => {},
    setPageVisible: () => {},
    ask: (question, signal) => askInWindow(options, question, signal),
    async clearData(partition) {
      // Other partitions never had a page.
      if (partition !== options.partition) return;
      const data = { origin: PAGE_ORIGIN, storageTypes: 'all' };
      await session.send('Storage.clearDataForOrigin', data);
    },
    async evaluate(expression, { focused } = { focused: false }) {
      const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', {
        frameId: targetId,
        worldName: 'shell-access',
      });
      // The page itself must not read the clipboard, so this lasts for the one call.
      const letRead = (setting: 'granted' | 'denied') =>
        connection.send('Browser.setPermission', {
          permission: { name: 'clipboard-read' },
          setting,
          origin: PAGE_ORIGIN,
        });
      if (focused) await letRead('granted');
      try {
        return await evaluateTrusted(session, { expression, contextId }, focused);
      } finally {
        if (focused) await letRead('denied');
      }
    },
    addView: null,
    onResponding: () => {},
  };
}

async function openEmptyWindow(
  options: PlainWindowOptions,
): Promise<{ targetId: string; url: string }> {
  const { connection, targets, program, profile, isHeadless, title } = options;
  lastWindow += 1;
  const url = `data:text/html,<title>${encodeURIComponent(title)}</title>#window-${lastWindow}`;
  if (isHeadless) {
    // What else the window's options hold means something else to the browser.
    const { width, height } = options.size;
    const target = { url, newWindow: true, width, height };
    const { targetId } = await connection.send('Target.createTarget', target);
    return { targetId, url };
  }
  // The running browser takes this over. "--test-type" spares the window a strip about its flags.
  const flags = [`--user-data-dir=${profile}`, `--app=${url}`, '--test-type', ...sandboxFlags];
  spawn(program, flags, { stdio: 'ignore', env: withUtf8(process.env) }).on('error', () => {});
  return { targetId: await targets.withUrl(url), url };
}

let lastWindow = 0;

/** A box in the page could be covered or pressed by its scripts, so it gets a window of its own. */
async function askInWindow(
  options: PlainWindowOptions,
  question: Parameters<NativeWindow['ask']>[0],
  signal: AbortSignal | undefined,
): Promise<number> {
  const { connection, targets } = options;
  const { targetId } = await openEmptyWindow({ ...options, size: BOX_SIZE });
  const session = await targets.attach(targetId);
  const close = () => connection.tell('Target.closeTarget', { targetId });
  signal?.addEventListener('abort', close);
  try {
    // The window took its time to open.
    signal?.throwIfAborted();
    const { windowId } = await connection.send('Browser.getWindowForTarget', { targetId });
    await connection.send('Browser.setContentsSize', { windowId, ...BOX_SIZE });
    await documentLoaded(session, 'data:');
    const { result } = await session.send('Runtime.evaluate', {
      expression: `${sourceOfCall(showQuestionBox, question)}.then(({ button }) => button)`,
      awaitPromise: true,
      returnByValue: true,
    });
    return typeof result.value === 'number' ? result.value : question.cancelButton;
  } catch {
    // Closed by its title bar, or taken away.
    return question.cancelButton;
  } finally {
    signal?.removeEventListener('abort', close);
    close();
  }
}
