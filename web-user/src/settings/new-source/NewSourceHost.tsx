/*
 * Lets any part of the app ask for a new source of models over the bus, and shows the dialog for
 * it above the current page. `handleNewSources` creates the requests for an app and registers
 * their `open`; the host finds them again through the same app object. It has to run before the
 * host renders, because the lookup is a plain read that triggers no later render.
 */
import { Suspense, useEffect, useMemo, type ReactNode } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { ErrorBoundary } from '#app/ErrorBoundary.tsx';
import { latePart, MissingSheet } from '#app/late-parts/index.ts';
import { SettingsHostProvider, type SettingsHost } from '#app/settings-bridge/index.ts';
import { useStore } from '#app/useStore.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { LeadToAccount } from './LeadToAccount.tsx';
import { createSourceRequests, type SourceRequests } from './sourceRequests.ts';

const NewSourceDialog = latePart(
  async () => (await import('./NewSourceDialog.tsx')).NewSourceDialog,
  ({ request, requests, ...missing }) => (
    <MissingSheet {...missing} onClose={() => requests.close(request)} />
  ),
);

/**
 * Weak keys let the requests go together with their app.
 */
const requestsOf = new WeakMap<AppServices, SourceRequests>();

/** Answers whoever asks for a new source of models. Returns the undo. */
export function handleNewSources(app: AppServices): () => void {
  const requests = createSourceRequests();
  requestsOf.set(app, requests);
  return app.bus.handle('settings.addModelSource', requests.open);
}

/** Adds sources of models over any page. */
export function NewSourceHost({ children }: { children: ReactNode }) {
  const requests = requestsOf.get(useAppServices());
  return (
    <>
      {children}
      {requests && <OpenRequest requests={requests} />}
    </>
  );
}

function OpenRequest({ requests }: { requests: SourceRequests }) {
  const { store, close } = requests;
  const { request } = useStore(store);
  const { user, workspace } = useWorkspace();
  const host = useMemo<SettingsHost>(
    () => ({ me: { user, workspace }, loginMethod: () => '' }),
    [user, workspace],
  );

  // Whoever waits goes on when the user leaves.
  useEffect(
    () => () => {
      // Read at cleanup, not taken from the render: the effect doesn't depend on the request, so a
      // captured one could be long gone.
      const left = store.getState().request;
      if (left) close(left);
    },
    [store, close],
  );

  // The key gives each request a fresh boundary and dialog, so neither a crash nor typed input
  // carries over to the next.
  return (
    request && (
      <SettingsHostProvider value={host}>
        <ErrorBoundary
          key={request.id}
          resetKey=""
          fallback={<LeadToAccount onClose={() => close(request)} />}
        >
          <Suspense>
            <NewSourceDialog request={request} requests={requests} />
          </Suspense>
        </ErrorBoundary>
      </SettingsHostProvider>
    )
  );
}
