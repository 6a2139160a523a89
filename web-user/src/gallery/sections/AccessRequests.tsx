import { createListeners } from '@qd/core/listeners.ts';
import type { HelperEvent } from '@qd/core/ipc/records.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { useEffect, useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { SessionAccessDock } from '#computer/access-requests/AccessRequestDock.tsx';
import { AccessRequestNotes } from '#computer/access-requests/AccessRequestNotes.tsx';
import { FloatingAccess } from '#computer/access-requests/AccessRequestDialog.tsx';
import { createAccessQueue } from '#computer/access-requests/createAccessQueue.ts';
import { Button } from '#kit/ui/index.ts';
import '#session/timeline/notes/notes.css';

/** What agents want to reach on this computer: above a composer, and anywhere else. */
export default function AccessRequests() {
  const [{ app, queue }] = useState(start);
  const [isFloating, setFloating] = useState(false);
  useEffect(() => queue.start(), [queue]);
  useEffect(() => {
    ask('s1', 'a', { path: '~/.ssh/config' });
    ask('s1', 'b', { path: '~/.ssh/deploy_ed25519', reason: 'Read the deploy key.' });
    ask('s2', 'c', { path: '~/Library/Keychains/login.keychain-db', timeout_ms: 1 });
    ask('s3', 'd', { path: '~/.aws' });
    queue.setMinimized('s3', true);
  }, [queue]);

  return (
    <AppServicesProvider value={app}>
      {['s1', 's2', 's3'].map((id) => (
        <section key={id} style={{ width: 576, marginBottom: 24, paddingLeft: 'var(--w-gutter)' }}>
          <AccessRequestNotes sessionId={id} queue={queue} />
          <SessionAccessDock sessionId={id} queue={queue} />
        </section>
      ))}
      <Button
        onClick={() => {
          ask('s4', 'e', { path: '~/.ssh/config' });
          ask('s4', 'f', {
            path: '~/.ssh/deploy_ed25519',
            reason: 'Read the deploy key to publish the menu page.',
          });
          setFloating(true);
        }}
      >
        Ask from another page
      </Button>
      {isFloating && <FloatingAccess queue={queue} />}
    </AppServicesProvider>
  );
}

const events = createListeners<HelperEvent>();

function ask(session_id: string, id: string, fields: object): void {
  events.emit({ type: 'local_exec.confirm', data: { id, session_id, ...fields } });
}

function start() {
  const helper: Pick<HelperPort, 'request' | 'onEvent'> = {
    onEvent: events.add,
    request: async () => {
      await new Promise((resolve) => {
        setTimeout(resolve, 800);
      });
      throw new Error('BUSY: Another question is open');
    },
  };
  const app = { stores: createStores() } as unknown as AppServices;
  return { app, queue: createAccessQueue(helper) };
}
