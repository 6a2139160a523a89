import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { SplitGrid } from '../split/index.ts';
import { renderSessionPane } from './renderSessionPane.tsx';
import { WaitingMessages } from './sending/WaitingMessages.tsx';

/** The page of each chat, alone or beside others. */
export const sessionFeature: Feature = {
  name: 'session',
  ShellInner: WaitingMessages,
  routes: () => [
    <Route
      key="session"
      path="sessions/:sessionId"
      element={<SplitGrid renderSession={renderSessionPane} />}
    />,
  ],
};
