/*
 * Chooses what stands in the plan's place from a subscription that its parent loads: a busy
 * placeholder, the plan's card, or the balance and server cards.
 */
import type { ListPlansResponse, SubscriptionDetail } from '@qd/contracts/billing.ts';
import { PlusCard } from '#account/plus/card/index.ts';
import { plusStateOf } from '#account/plus/index.ts';
import type { AsyncData } from '#app/useAsyncData.ts';
import './account.css';
import { BalanceCard } from './BalanceCard.tsx';
import { CloudServerCard } from './CloudServerCard.tsx';

export interface AccountPlusSlotProps {
  sub: AsyncData<SubscriptionDetail>;
  plans: ListPlansResponse | undefined;
}

/** What the user pays for: the plan, or for accounts without one their balance and cloud server. */
export function AccountPlusSlot({ sub, plans }: AccountPlusSlotProps) {
  const { data, error, reload } = sub;
  // Neither data nor an error means still loading. A failure without data goes on to the two
  // cards, where the server card reports it and offers a retry.
  if (!data && error === undefined) return <div className="sp-cards" aria-busy />;
  if (data && plusStateOf(data)) return <PlusCard detail={data} reload={reload} plans={plans} />;
  return (
    <div className="sp-cards">
      <BalanceCard />
      <CloudServerCard sub={sub} plans={plans?.plans} />
    </div>
  );
}
