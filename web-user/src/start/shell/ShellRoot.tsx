import type { ReactNode } from 'react';
import type { Feature } from '#app/feature.ts';
import { FeatureShellProviders } from '../features/nesting.tsx';
import { AppShell } from './AppShell.tsx';

export interface ShellRootProps {
  features?: readonly Feature[];
  children: ReactNode;
}

/** The shell, inside what the features keep for all of it. */
export function ShellRoot({ features, children }: ShellRootProps) {
  return (
    <FeatureShellProviders features={features}>
      <AppShell features={features}>{children}</AppShell>
    </FeatureShellProviders>
  );
}
