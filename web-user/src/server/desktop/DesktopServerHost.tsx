/*
 * Turns the workspace's state into the one server object that the desktop views below read from
 * context. Beside its children it mounts a listener for the `desktop.open` command, which puts the
 * desktop over the page until it is closed. That view is loaded when first needed, and it sits
 * inside the provider because it reads the same server object.
 */
import type { CommandPayloads } from '@qd/core/commands/topics.ts';
import { Suspense, useEffect, useMemo, useState, type ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { latePart, MissingSheet } from '#app/late-parts/index.ts';
import { envStatusBadge, useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { DesktopServerProvider, type DesktopServer } from '../desktop-connection/index.ts';

const DesktopOverPage = latePart(
  async () => (await import('./DesktopOverPage.tsx')).DesktopOverPage,
  MissingSheet,
);

/** Tells all views of the desktop about the workspace's cloud server. */
export function DesktopServerHost({ children }: { children: ReactNode }) {
  const t = useT();
  const navigate = useNavigate();
  const { workspace, env, ready, requireVm } = useWorkspace();
  const { workspace_id: workspaceId, region = '' } = workspace;
  // Without an environment all these fields are undefined. Taking them out one by one gives the
  // memo below plain values to compare.
  const { region: envRegion, region_display: envRegionDisplay } = env ?? {};
  const { egress_ip: envEgressIp, geo: envGeo } = env ?? {};
  const hasEnv = env !== null;
  const badge = envStatusBadge(env);
  const envLabel = badge && t(badge.text);

  // Keeps its identity until a listed value changes, so readers of the context aren't rendered
  // again for nothing. A field added to the object must be added to the list too, or readers will
  // see an old value.
  const server = useMemo<DesktopServer>(
    () => ({
      workspaceId,
      region,
      envRegion,
      envRegionDisplay,
      envEgressIp,
      envGeo,
      hasEnv,
      envLabel,
      ready,
      // Gives `requireVm` an empty action when the caller passes none, for callers that just want
      // the check.
      requireVm: (run = () => undefined) => requireVm(run),
      openSession: (id) => void navigate(`/sessions/${id}`),
      manage: () => void navigate('/computer'),
    }),
    [
      workspaceId,
      region,
      envRegion,
      envRegionDisplay,
      envEgressIp,
      envGeo,
      hasEnv,
      envLabel,
      ready,
      requireVm,
      navigate,
    ],
  );
  return (
    <DesktopServerProvider value={server}>
      {children}
      <AskedDesktop />
    </DesktopServerProvider>
  );
}

/** The desktop over the page, for whoever asks for it on the command bus. */
function AskedDesktop() {
  const { bus } = useAppServices();
  const [asked, setAsked] = useState<CommandPayloads['desktop.open']>();
  // The command's payload becomes the state as it is, and a later command replaces it. What
  // `handle` returns serves as the effect's cleanup.
  useEffect(() => bus.handle('desktop.open', setAsked), [bus]);
  if (!asked) return null;
  return (
    <Suspense>
      <DesktopOverPage {...asked} onClose={() => setAsked(undefined)} />
    </Suspense>
  );
}
