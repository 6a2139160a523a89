import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { HELD_ROUTE } from '#app/heldThreads.ts';
import { renderSessionPane } from '../session-page/renderSessionPane.tsx';
import { SplitGrid } from '../split/index.ts';
import { HeldThreadResume } from './HeldThreadResume.tsx';
import { NewTaskPage } from './NewTaskPage.tsx';
import { forgetDraftOnReset } from './unsentDraft.ts';

/** The page on which tasks begin, alone or beside chats. The same one for all of its addresses. */
export const homeFeature: Feature = {
  name: 'home',
  register: forgetDraftOnReset,
  ShellInner: HeldThreadResume,
  routes() {
    const page = (
      <SplitGrid renderSession={renderSessionPane}>
        <NewTaskPage />
      </SplitGrid>
    );
    return [
      <Route key="index" index element={page} />,
      <Route key="new" path="new/:projectId" element={page} />,
      <Route key="held" path={HELD_ROUTE} element={page} />,
    ];
  },
};
