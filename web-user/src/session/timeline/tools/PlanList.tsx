import type { PlanEntry } from '@qd/core/domain/fold/timelineItem.ts';
import { useT } from '#kit/text/useT.ts';
import { RowIcon } from '#kit/ui/index.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import './plan.css';
import { PlanItem } from './PlanItem.tsx';
import { RollingNumber } from './RollingNumber.tsx';

export interface PlanListProps {
  items: readonly PlanEntry[];
  /** The agent is at work. A plan may also be left in the middle of an item. */
  live?: boolean;
}

/** What the agent plans to do, and how far it is. */
export function PlanList({ items, live = false }: PlanListProps) {
  const t = useT();
  const done = items.filter(({ status }) => status === 'completed').length;
  return (
    <div className="ar-plan" role="group" aria-label={t(texts.plan)}>
      <div className="ar-row">
        <span className="ar-ico">
          <RowIcon name="list" />
        </span>
        <b className="ar-lb">{t(texts.plan)}</b>
        <span className="ar-mt">
          {t(texts.planDone)} <RollingNumber text={`${done} / ${items.length}`} />
        </span>
      </div>
      {items.map((item, index) => (
        <PlanItem key={item.id ?? index} item={item} number={index + 1} live={live} />
      ))}
    </div>
  );
}
