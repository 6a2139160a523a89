import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { SplitGrid } from '../split/index.ts';
import { preloadSessionPage, renderSessionPane } from './renderSessionPane.tsx';
import { WaitingMessages } from './sending/WaitingMessages.tsx';

/** The page of each chat, alone or beside others. */
export const sessionFeature: Feature = {
  name: 'session',
  register: preloadSessionPage,
  ShellInner: WaitingMessages,
  routes: () => [
    <Route
      key="session"
      path="sessions/:sessionId"
      element={<SplitGrid renderSession={renderSessionPane} />}
    />,
  ],
};
