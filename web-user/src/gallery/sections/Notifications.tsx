/*
 * Mounts the inbox three times, each over an app with its own fake service. The prop kept decides
 * what that service does: a list is served through fakeNotifications, an empty list gives an empty
 * inbox, and a missing one makes the listing fail. Stage builds the app once, on its first render,
 * and the realtime fake is shared by all three.
 */
import { NOTIFICATION_KINDS, type Notification } from '@qd/contracts/notification.ts';
import { useState } from 'react';
import { createAppServices } from '#app/createAppServices.ts';
import type { Services } from '#app/services/services.ts';
import { InboxPane } from '#settings/notifications/inbox/InboxPane.tsx';
import { InboxProvider } from '#settings/notifications/inbox/index.ts';
import { fakeNotification, fakeNotifications } from '#testing/fakeNotifications.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { fakeRealtime } from '#testing/fakeRealtime.ts';
import { SettingsStage } from '#testing/SettingsStage.tsx';

const HOUR_MS = 3_600_000;

/**
 * Kinds missing here get no ref field at all, since spreading undefined adds nothing.
 */
const refs: Partial<Record<string, string>> = {
  sync_conflict: 'sync_conflict:c1',
  handoff_failed: 'handoff:h1',
};
/**
 * The first argument falls to 1 as the age grows with the square of n: 0, 1, 4, then 9 hours. This
 * spreads a few entries over several days. Entries 2, 5, 8 and so on are already read.
 */
const ofEachKind = NOTIFICATION_KINDS.map((kind, n) =>
  fakeNotification(NOTIFICATION_KINDS.length - n, {
    ...{ kind, title: '', summary: kind },
    created_at: new Date(Date.now() - n * n * HOUR_MS).toISOString(),
    ...(refs[kind] && { ref: refs[kind] }),
    ...(n % 3 === 2 && { read_at: new Date().toISOString() }),
  }),
);

/** The inbox with each kind of notification, with none, and without an answer. */
export default function Notifications() {
  return (
    <>
      <Stage kept={ofEachKind} />
      <Stage kept={[]} />
      <Stage />
    </>
  );
}

function Stage({ kept }: { kept?: Notification[] }) {
  const [app] = useState(() => createApp(kept));
  return (
    <div style={{ gridColumn: '1 / -1', maxWidth: 680 }}>
      <SettingsStage app={app}>
        <InboxProvider deliver={nothing}>
          <InboxPane />
        </InboxProvider>
      </SettingsStage>
    </div>
  );
}

/**
 * Kept at module level, so the provider gets the same function on each render.
 */
const nothing = () => undefined;
const realtime = fakeRealtime();

function createApp(kept: Notification[] | undefined) {
  const answers: Partial<Record<string, (request: Record<string, unknown>) => object>> = kept
    ? fakeNotifications(kept)
    : {};
  // Only the listing fails when kept is missing. An operation without a fake answer gives an empty
  // object, so the rest of the pane doesn't fail with it.
  async function call(operation: string, request: Record<string, unknown>): Promise<object> {
    if (!kept && operation === 'notify.ListNotifications') throw new Error('Down');
    return answers[operation]?.(request) ?? {};
  }
  const services = { call, socket: () => realtime } as unknown as Services;
  return createAppServices(services, fakePlatform());
}
