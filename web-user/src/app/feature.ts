import type { ComponentType, ReactElement, ReactNode, RefObject } from 'react';
import type { RouteProps } from 'react-router';
import type { AppServices } from './appServices.ts';
import type { ShellSessionsReader } from './shell/index.ts';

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
  sessions: ShellSessionsReader;
  /** Filled by the split view, for the shell's own commands. */
  splitRef: RefObject<SplitHandle | null>;
}

/** What the shell asks of the split view. */
export interface SplitHandle {
  /** `n` is the number of panes, 0 while there is one page. */
  readonly view: { readonly n: number };
  /** Takes a session out of the panes, and leads home when it is the one that is open. */
  remove: (sessionId: string) => void;
}
