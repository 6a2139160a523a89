import type { Platform } from '@qd/core/platform/platform.ts';
import { useLocation } from 'react-router';
import { FeatureProviders } from './features/nesting.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import type { Services } from '#app/services/services.ts';
import { ServicesProvider } from '#app/services/ServicesProvider.tsx';
import { AppRouter } from './AppRouter.tsx';
import { AppRoutes } from './AppRoutes.tsx';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { QuestionHost } from '#app/askInDialog.tsx';
import { ErrorBoundary } from '#app/ErrorBoundary.tsx';
import { useGoToInRouter } from '#app/navigation.ts';
import { SignedInApp } from './SignedInApp.tsx';

export interface AppRootProps {
  services: Services;
  platform: Platform;
  app: AppServices;
}

export function AppRoot({ services, platform, app }: AppRootProps) {
  return (
    <PlatformProvider platform={platform}>
      <ServicesProvider services={services}>
        <AppServicesProvider value={app}>
          <FeatureProviders app={app}>
            <AppRouter platform={platform}>
              <RoutedApp />
              <QuestionHost app={app} />
            </AppRouter>
          </FeatureProviders>
        </AppServicesProvider>
      </ServicesProvider>
    </PlatformProvider>
  );
}

function RoutedApp() {
  useGoToInRouter();
  const { pathname, search } = useLocation();
  return (
    <ErrorBoundary resetKey={pathname + search}>
      <AppRoutes>
        <SignedInApp />
      </AppRoutes>
    </ErrorBoundary>
  );
}
