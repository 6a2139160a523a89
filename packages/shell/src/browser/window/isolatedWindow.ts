/*
 * Launches an installed app over the browser connection and builds a stage in its document: an
 * object that lives there and whose methods are called by name from here. Frames join the stage
 * under random names, and each name leads to a partition and, once the frame's target is found, to
 * a target id. Reports come back through a loop that asks the stage for the next batch, passes on
 * responsiveness and answers permission requests. The stage has to stand before a frame is added,
 * and the window is handed out only once the main frame's target is attached.
 */
import type { PageTarget } from '../page-control/browserPage.ts';
import { evaluateTrusted } from './evaluate.ts';
import type { NativeWindow } from './nativeWindow.ts';
import { showQuestionBox } from '../page/questionBox.ts';
import { createReportQueue } from '../page/reportQueue.ts';
import { sourceOfCall } from '../page/source.ts';
import { createStage, type Stage } from '../page/stage.ts';
import { type Connection, GoneError, type Protocol, type Session } from '../protocol.ts';
import { EMPTY_APP_PAGE } from '../network/requests.ts';
import { documentLoaded, type Targets } from '../engine/targets.ts';
import type { Texts } from '../texts.ts';

export interface IsolatedWindowOptions {
  connection: Connection;
  targets: Targets;
  manifestId: string;
  partition: string;
  texts: Texts;
  /** What the browser knows a partition by. */
  storageName: (partition: string) => string;
  mayUse: (partition: string, permission: string, url: string) => boolean;
}

/**
 * Ties the arguments and the result to the named method of `Stage`, with a promised result
 * unwrapped, since each call crosses the protocol and is awaited anyway.
 */
type CallStage = <Method extends keyof Stage>(
  method: Method,
  ...args: Parameters<Stage[Method]>
) => Promise<Awaited<ReturnType<Stage[Method]>>>;

/** Opens a window of the installed page, with the app's page in a frame that fills it. */
export async function openIsolatedWindow(options: IsolatedWindowOptions): Promise<NativeWindow> {
  const { connection, targets, manifestId, mayUse } = options;
  const top = await launch(connection, targets, manifestId);
  // All that the window shows stands in its own document, and none of it comes back without that. The
  // next browser opens the window anew.
  top.session.on('Inspector.targetCrashed', () => connection.tell('Browser.crash'));
  const stage = await setStage(top.session, options.texts);
  const partitions = new Map<string, string>();
  const targetIds = new Map<string, string>();
  let onResponding: (targetId: string, isResponding: boolean) => void = () => {};

  function addFrame(
    partition: string,
    emptyPage: string,
  ): { name: string; target: Promise<PageTarget> } {
    // It is found by its name among everything the browser shows, so no page may guess the name.
    const name = crypto.randomUUID();
    const startUrl = `${emptyPage}#${name}`;
    partitions.set(name, partition);
    // Not awaited: the search for the target starts at once and ends when the frame shows up under
    // its start URL. With the name `n`, a view's is `about:blank#n`.
    command(stage('addFrame', name, options.storageName(partition), startUrl));
    return { name, target: frameTarget(name, startUrl) };
  }

  async function frameTarget(name: string, startUrl: string): Promise<PageTarget> {
    const targetId = await targets.withUrl(startUrl);
    targetIds.set(name, targetId);
    const session = await targets.attach(targetId);
    return {
      connection,
      session,
      targetId,
      startUrl,
      isTop: false,
      // The browser's own way to reload takes the whole window for the page.
      reload: () => command(stage('reload', name)),
      setMuted: (on) => command(stage('setMuted', name, on)),
    };
  }

  async function readStage(): Promise<void> {
    // The loop has no exit but an error: when `stage('next')` rejects, it ends, and `command`
    // takes the rejection.
    for (;;) {
      for (const report of await stage('next')) {
        if (report.type === 'responding') {
          onResponding(targetIds.get(report.frame) ?? '', report.on);
        } else {
          const { id, frame, permission, url } = report;
          // The browser doesn't tell which frame of the page asks, so it counts as an inner one.
          const isAllowed = mayUse(partitions.get(frame) ?? '', permission, url);
          command(stage('answerPermission', id, isAllowed));
        }
      }
    }
  }
  command(readStage());

  const main = addFrame(options.partition, EMPTY_APP_PAGE);
  // The user may close the window before its page is there, which then never comes.
  const closed = new Promise<never>((_, reject) => {
    targets.onDestroyed(top.targetId, () => reject(new GoneError('The window is closed.')));
  });
  // If the window closes first, opening it fails with the `GoneError`. Once the page has won, a
  // later rejection of `closed` changes nothing and doesn't count as unhandled, because the race
  // already listens to it.
  const page = await Promise.race([main.target, closed]);
  return {
    top,
    page,
    setTitle: (title) => command(stage('setTitle', title)),
    setLook: (look) => command(stage('setLook', look)),
    focusPage: () => command(stage('focus', main.name)),
    setPageVisible(on) {
      command(stage('setVisible', main.name, on));
      if (on) command(stage('focus', main.name));
    },
    async ask(question, signal) {
      const cancel = () => command(stage('cancelQuestions'));
      signal?.addEventListener('abort', cancel);
      try {
        // The `await` matters: with a bare `return`, `finally` would take the abort listener away
        // while the question is still open.
        return await stage('ask', question);
      } finally {
        signal?.removeEventListener('abort', cancel);
      }
    },
    evaluate: (expression, { focused } = { focused: false }) =>
      evaluateTrusted(top.session, { expression }, focused),
    clearData: (storageName) => stage('clearData', storageName),
    addView(partition) {
      const { name, target } = addFrame(partition, 'about:blank');
      return {
        target,
        setBounds: (bounds) => command(stage('place', name, bounds)),
        setVisible: (on) => command(stage('setVisible', name, on)),
        remove: () => command(stage('removeFrame', name)),
      };
    },
    onResponding: (listener) => {
      onResponding = listener;
    },
  };
}

async function launch(
  connection: Connection,
  targets: Targets,
  manifestId: string,
): Promise<NativeWindow['top']> {
  const { targetId: tabId } = await connection.send('PWA.launch', { manifestId });
  const tab = await targets.attach(tabId);
  // The launch names a tab, and the page inside it is reached as an attached child. The listener
  // goes on before auto-attach is requested, or the event for a child that already exists could be
  // missed. The promise settles with the first child; later ones are ignored.
  const { sessionId, targetInfo } = await new Promise<Protocol.Target.AttachedToTargetEvent>(
    (resolve, reject) => {
      tab.on('Target.attachedToTarget', resolve);
      const options = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true };
      tab.send('Target.setAutoAttach', options).catch(reject);
    },
  );
  const session = connection.session(sessionId);
  await documentLoaded(session, manifestId);
  return { session, targetId: targetInfo.targetId };
}

/**
 * Without `returnByValue` the evaluation leaves the stage in the document and gives a handle to
 * it. That `objectId` is what later calls run on, so a result without one counts as a failure.
 */
async function setStage(session: Session, texts: Texts): Promise<CallStage> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression: sourceOfCall(createStage, createReportQueue, showQuestionBox, texts),
  });
  const { objectId } = result;
  if (exceptionDetails || objectId === undefined) {
    throw new Error(exceptionDetails?.exception?.description ?? 'The window stayed empty.');
  }
  return async (method, ...args) => {
    // The stage becomes `this` of a small function sent along, and the arguments travel as plain
    // values: `stage('reload', 'n')` runs `this.reload('n')` in the document. The method name goes
    // into the source text, which the `keyof Stage` type limits to known names.
    const answer = await session.send('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration: `function (...args) { return this.${method}(...args); }`,
      arguments: args.map((value) => ({ value })),
      awaitPromise: true,
      returnByValue: true,
    });
    if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.exception?.description);
    return answer.result.value;
  };
}

/** Fails only when the window has gone, which its target tells. */
function command(sent: Promise<unknown>): void {
  sent.catch(() => {});
}
