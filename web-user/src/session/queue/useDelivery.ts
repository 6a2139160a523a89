import type { MessageDelivery } from '@qd/contracts/messages.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { readSetting } from '#app/preferences/index.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { harnessDisplayName } from '#kit/ui/index.ts';
import { useAgentCapabilities } from '#models/agent-capabilities/index.ts';
import type { SessionConversation } from '../useSessionConversation.ts';
import { steerSupportTexts } from './queueTexts.ts';
import { resolveDelivery, type DeliveryFacts } from './steering.ts';

/** What the user wants to happen to messages in general, and how to show a newer choice at once. */
export function useDefaultDelivery(): [MessageDelivery, (delivery: MessageDelivery) => void] {
  const { api } = useAppServices();
  const { user } = useWorkspace();
  const { data = 'queue', setData } = useAsyncData(
    async () => (await readSetting(api.call, user.user_id, 'default_message_delivery')) ?? 'queue',
    [api, user.user_id],
  );
  return [data, setData];
}

export interface SteerSupport {
  supported: boolean;
  /** In the current language. */
  unsupportedReason: string;
}

/** Whether messages can go into the running turn of an agent. None can while it waits for an answer. */
export function useSteerSupport(
  workspaceId: string | undefined,
  harness: string | undefined,
  { sessionState, isAsking = false }: { sessionState?: string; isAsking?: boolean } = {},
): SteerSupport {
  const t = useT();
  const { supports_steer, loading } = useAgentCapabilities(workspaceId, harness, {
    sessionState,
  });
  const agent = harness ? harnessDisplayName(harness) : t(steerSupportTexts.current);
  return {
    supported: supports_steer && !isAsking,
    unsupportedReason: isAsking
      ? t(steerSupportTexts.asking)
      : loading
        ? t(steerSupportTexts.loading)
        : t(steerSupportTexts.unsupported, { agent }),
  };
}

/** What becomes of the next message, by the running turn. The view draws again only when that changes. */
export function useDelivery(
  live: SessionConversation['live'],
  { defaultDelivery, steerSupported }: Omit<DeliveryFacts, 'persisted'>,
): ReturnType<typeof resolveDelivery> {
  const select = useMemo(() => {
    let seen: DeliveryFacts['persisted'] = [];
    let last = resolveDelivery({ defaultDelivery, steerSupported, persisted: seen });
    return ({ conv: { persisted } }: ReturnType<typeof live.getState>) => {
      if (persisted === seen) return last;
      seen = persisted;
      const next = resolveDelivery({ defaultDelivery, steerSupported, persisted });
      if (next.wanted !== last.wanted || next.actual !== last.actual) last = next;
      return last;
    };
  }, [defaultDelivery, steerSupported]);
  return useStore(live, select);
}
