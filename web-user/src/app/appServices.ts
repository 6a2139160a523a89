import type { CommandBus } from '@qd/core/commands/index.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import type { Outbox } from '@qd/core/realtime/outbox.ts';
import type { SessionCache } from '@qd/core/realtime/session-cache.ts';
import type { Registries } from '@qd/core/registry/index.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import type { ReactNode } from 'react';
import type { Highlighter } from '#kit/highlight/createHighlighter.ts';
import type { AccountData } from './accounts/accountData.ts';
import type { Navigation } from './navigation.ts';
import type { Services } from './services/services.ts';

/** What every feature shares: the app object. */
export interface AppServices {
  readonly platform: Platform;
  readonly registries: Registries<ReactNode>;
  readonly bus: CommandBus;
  readonly navigation: Navigation;
  readonly stores: AppStores;
  readonly api: Pick<Services, 'call'>;
  readonly realtime: RealtimeClient;
  /** The user's messages that the service hasn't stored yet. */
  readonly outbox: Outbox;
  readonly sessionCache: SessionCache;
  readonly highlighter: Highlighter;
  /** The user's model sources and what can run on them. */
  readonly account: AccountData;
}
