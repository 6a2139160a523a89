import { useEffect, useState, type ReactNode } from 'react';
import { Navigate, Route, Routes, useLocation } from 'react-router';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useServices } from '#app/services/ServicesProvider.tsx';
import { SignInPage } from '#account/sign-in/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Spinner } from '#kit/ui/index.ts';
import { authGateTexts, AuthGate } from './AuthGate.tsx';
import { useSignedIn } from '#app/useSignedIn.ts';

/** Shows its children to signed-in users, and everybody else the way in. */
export function AppRoutes({ children }: { children: ReactNode }) {
  const t = useT();
  if (useIsCheckingSession()) {
    return (
      <div className="gate">
        <Spinner label={t(authGateTexts.checking)} />
      </div>
    );
  }
  return (
    <Routes>
      <Route path="/login" element={<LoginRoute />} />
      <Route path="*" element={<AuthGate>{children}</AuthGate>} />
    </Routes>
  );
}

/** The browser version may have a session from an earlier visit, which only the service can tell. */
function useIsCheckingSession(): boolean {
  const { auth } = useServices();
  const { mode } = usePlatform().auth;
  const isSignedIn = useSignedIn();
  const [isChecking, setIsChecking] = useState(mode !== 'token' && !isSignedIn);

  useEffect(() => {
    if (isChecking) void auth.check().finally(() => setIsChecking(false));
  }, [auth, isChecking]);
  return isChecking;
}

function LoginRoute() {
  const { auth } = usePlatform();
  const isSignedIn = useSignedIn();
  const { state } = useLocation();
  if (!isSignedIn && auth.mode !== 'token') return <SignInPage />;

  const from: unknown = (state as { from?: unknown } | null)?.from;
  const isRemembered = typeof from === 'string' && from !== '/login';
  return <Navigate to={isRemembered ? from : '/'} replace />;
}
