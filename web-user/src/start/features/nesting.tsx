import type { ReactElement, ReactNode } from 'react';
import type { RouteProps } from 'react-router';
import type { AppServices } from '#app/appServices.ts';
import type { Feature, ShellFacts } from '#app/feature.ts';
import { FEATURES } from './index.ts';

interface NestingProps {
  features?: readonly Feature[];
  children: ReactNode;
}

/** Wraps the whole interface, above the router. */
export function FeatureProviders({
  app,
  features = FEATURES,
  children,
}: NestingProps & { app: AppServices }) {
  return features.reduceRight(
    (inner, { Provider }) => (Provider ? <Provider app={app}>{inner}</Provider> : inner),
    children,
  );
}

/** Wraps the signed-in shell. */
export function FeatureShellProviders({ features = FEATURES, children }: NestingProps) {
  return features.reduceRight(
    (inner, { ShellProvider }) => (ShellProvider ? <ShellProvider>{inner}</ShellProvider> : inner),
    children,
  );
}

/** Wraps what the shell draws. */
export function FeatureShellInners({
  shell,
  features = FEATURES,
  children,
}: NestingProps & { shell: ShellFacts }) {
  return features.reduceRight(
    (inner, { ShellInner }) =>
      ShellInner ? <ShellInner shell={shell}>{inner}</ShellInner> : inner,
    children,
  );
}

/** The features' route elements, to stand directly in a route table. */
export function featureRoutes(features: readonly Feature[] = FEATURES): ReactElement<RouteProps>[] {
  return features.flatMap(({ routes }) => routes?.() ?? []);
}
