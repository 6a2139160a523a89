import { Route } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { renderSessionPane } from '../session-page/renderSessionPane.tsx';
import { SplitGrid } from '../split/index.ts';
import { NewTaskPage } from './NewTaskPage.tsx';

/** The page on which tasks begin, alone or beside chats. */
export const homeFeature: Feature = {
  name: 'home',
  routes: () => [
    <Route
      key="index"
      index
      element={
        <SplitGrid renderSession={renderSessionPane}>
          <NewTaskPage />
        </SplitGrid>
      }
    />,
  ],
};
