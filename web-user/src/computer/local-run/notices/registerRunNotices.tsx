/*
 * Connects the failures that the helper reports to the end of a chat's timeline. Each registration
 * makes one store of notices, which the cards in the slot share. The undo stops listening to the
 * helper, drops the clearing for a user who has gone and removes the slot entry.
 */
import { joinUndos } from '@qd/core/undos.ts';
import { Suspense } from 'react';
import { onUserGone } from '#app/appReset.ts';
import type { AppServices } from '#app/appServices.ts';
import { latePart, NothingMissing } from '#app/late-parts/index.ts';
import { createRunNotices } from './runNotices.ts';

const RunNoticeCard = latePart(
  async () => (await import('./RunNoticeCard.tsx')).RunNoticeCard,
  NothingMissing,
);

/** Tells in a chat on this computer what didn't reach its agent. Returns the undo. */
export function registerRunNotices(app: AppServices): () => void {
  const { registries, platform, bus } = app;
  // Without a helper there are no events to hear, so nothing is registered and the undo does
  // nothing.
  if (!platform.helper) return () => {};
  const notices = createRunNotices(platform.helper);

  function openRunner(): void {
    bus.call('settings.open', { paneId: 'runner' }).catch(() => {
      // The user is still in the chat, and can try again.
    });
  }
  return joinUndos([
    notices.stop,
    onUserGone(app, () => notices.clear()),
    registries.slots.register({
      id: 'localrun.runNotice',
      slot: 'timeline.notice',
      when: ({ canRunLocal }) => canRunLocal,
      render: ({ session }) => {
        // Asked at each render, because the feature registers the runner pane after these notices.
        const hasRunner = registries.settingsPanes.get('runner') !== undefined;
        return (
          <Suspense>
            <RunNoticeCard
              key={session.session_id}
              session={session}
              notices={notices}
              onOpenRunner={hasRunner ? openRunner : undefined}
            />
          </Suspense>
        );
      },
    }),
  ]);
}
