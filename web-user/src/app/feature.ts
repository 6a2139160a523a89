import type { Session } from '@qd/contracts/session.ts';
import type { ComponentType, ReactElement, ReactNode } from 'react';
import type { RouteProps } from 'react-router';
import type { AppServices } from './appServices.ts';

/** One part of the interface, and all the places where it plugs in. */
export interface Feature {
  /** Unique among the features. */
  readonly name: string;
  /** Adds to registries and command bus, once for each app object. Returns the undo. */
  readonly register?: (app: AppServices) => (() => void) | void;
  /** Wraps the whole interface, above the router. */
  readonly Provider?: ComponentType<{ app: AppServices; children: ReactNode }>;
  /** Wraps the signed-in shell. */
  readonly ShellProvider?: ComponentType<{ children: ReactNode }>;
  /** Wraps what the shell draws. */
  readonly ShellInner?: ComponentType<{ shell: ShellFacts; children: ReactNode }>;
  /** Route elements of the signed-in area, each with a key of its own. */
  readonly routes?: () => ReactElement<RouteProps>[];
}

/** What the signed-in shell tells the features inside it. */
export interface ShellFacts {
  userId: string;
  sessions: readonly Session[];
}
