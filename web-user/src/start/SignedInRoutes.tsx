import { Suspense } from 'react';
import { Navigate, Route, Routes, useLocation } from 'react-router';
import { FEATURES } from './features/index.ts';
import { featureRoutes } from './features/nesting.tsx';
import { ErrorBoundary } from '#app/ErrorBoundary.tsx';
import type { Feature } from '#app/feature.ts';

/** The pages of the signed-in area. An unknown address leads home. */
export function SignedInRoutes({ features = FEATURES }: { features?: readonly Feature[] }) {
  const { pathname, search } = useLocation();
  const routes = featureRoutes(features);
  const hasHome = routes.some(({ props }) => props.index);
  return (
    <ErrorBoundary resetKey={pathname + search}>
      {/* One for all pages: what was open stays in view until the next page, or pane, is loaded. */}
      <Suspense fallback={<div className="page-main" />}>
        <Routes>
          {routes}
          <Route path="*" element={hasHome ? <Navigate to="/" replace /> : null} />
        </Routes>
      </Suspense>
    </ErrorBoundary>
  );
}
