import { Route, useParams } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { SessionPage } from './SessionPage.tsx';

/** The page of each chat. */
export const sessionFeature: Feature = {
  name: 'session',
  routes: () => [<Route key="session" path="sessions/:sessionId" element={<SessionRoute />} />],
};

function SessionRoute() {
  const { sessionId = '' } = useParams();
  return <SessionPage key={sessionId} sessionId={sessionId} />;
}
