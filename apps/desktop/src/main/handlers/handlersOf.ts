import type { HostHandlers } from '@qd/core/ipc/calls.ts';
import type { InvokeChannel } from '@qd/core/ipc/channels.ts';

/** The handlers of all channels of an area: of "app" those that begin with "app:". */
export type HandlersOf<Area extends string> = Pick<
  HostHandlers,
  Extract<InvokeChannel, `${Area}:${string}`>
>;
