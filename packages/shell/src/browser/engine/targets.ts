import { type Connection, GoneError, type Protocol, type Session } from '../protocol.ts';

/** What the browser shows: windows, pages in them, and whatever else it opens by itself. */
export interface Targets {
  /** Resolves with the id of the page that has this address by then. */
  withUrl: (url: string) => Promise<string>;
  attach: (targetId: string) => Promise<Session>;
  /** Calls back when the page has gone, at once if it is gone already. */
  onDestroyed: (targetId: string, listener: () => void) => void;
}

export async function watchTargets(
  connection: Connection,
  onPage: (info: Protocol.Target.TargetInfo) => void,
): Promise<Targets> {
  const infos = new Map<string, Protocol.Target.TargetInfo>();
  const awaited = new Map<string, (targetId: string) => void>();
  const destroyed = new Map<string, () => void>();

  function keep(info: Protocol.Target.TargetInfo): void {
    infos.set(info.targetId, info);
    awaited.get(info.url)?.(info.targetId);
    awaited.delete(info.url);
  }

  connection.on('Target.targetCreated', ({ targetInfo }) => {
    keep(targetInfo);
    if (targetInfo.type === 'page') onPage(targetInfo);
  });
  connection.on('Target.targetInfoChanged', ({ targetInfo }) => keep(targetInfo));
  connection.on('Target.targetDestroyed', ({ targetId }) => {
    infos.delete(targetId);
    destroyed.get(targetId)?.();
    destroyed.delete(targetId);
  });
  await connection.send('Target.setDiscoverTargets', { discover: true });

  return {
    withUrl: (url) =>
      new Promise((resolve) => {
        const known = [...infos.values()].find((info) => info.url === url);
        if (known) resolve(known.targetId);
        else awaited.set(url, resolve);
      }),
    async attach(targetId) {
      const target = { targetId, flatten: true };
      const attached = connection.send('Target.attachToTarget', target).catch((cause: unknown) => {
        throw new GoneError('The page is gone.', { cause });
      });
      return connection.session((await attached).sessionId);
    },
    onDestroyed(targetId, listener) {
      if (infos.has(targetId)) destroyed.set(targetId, listener);
      else listener();
    },
  };
}

/** Resolves when a page has loaded the document whose address begins so, if need be in the past. */
export async function documentLoaded(session: Session, address: string): Promise<void> {
  const loaded = Promise.withResolvers<void>();
  // Should a command below fail first, nobody awaits this any more.
  loaded.promise.catch(() => {});
  const removals = [
    session.on('Page.lifecycleEvent', ({ name }) => {
      if (name !== 'load') return;
      // A new window has an empty document before its own.
      session.send('Page.getFrameTree').then(({ frameTree }) => {
        if (frameTree.frame.url.startsWith(address)) loaded.resolve();
      }, loaded.reject);
    }),
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      if (sessionId === session.id) loaded.reject(new GoneError('The page is gone.'));
    }),
  ];
  try {
    await session.send('Page.enable');
    // Tells of what has happened already, too.
    await session.send('Page.setLifecycleEventsEnabled', { enabled: true });
    await loaded.promise;
    session.tell('Page.setLifecycleEventsEnabled', { enabled: false });
  } finally {
    for (const remove of removals) remove();
  }
}
