import type { Project } from '@qd/contracts/project.ts';
import { memo } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { RadioChoices, SearchInput } from '#kit/ui/index.ts';
import { ACTIVITY_STATE_FILTERS, ACTIVITY_TIME_FILTERS, ALL_PROJECTS } from './activityFilters.ts';
import { activityTexts as texts } from './activityTexts.ts';
import type { ActivityCounts } from './activityView.ts';

type FilterName = 'time' | 'state' | 'project';

export interface ActivityFilterColumnProps {
  chosen: Record<FilterName, string>;
  onChoose: (name: FilterName, value: string) => void;
  text: string;
  onSearch: (text: string) => void;
  projects: readonly Project[];
  /** Absent where nobody knows how many there are. */
  counts?: ActivityCounts;
}

/** Which tasks to show. In narrow windows, one row that scrolls sideways. */
export const ActivityFilterColumn = memo(function ActivityFilterColumn(
  props: ActivityFilterColumnProps,
) {
  const { chosen, onChoose, text, onSearch, projects, counts } = props;
  const t = useT();
  const groupProps = { chosen, onChoose };
  return (
    <aside className="ac-nav" aria-label={t(texts.filter)}>
      <SearchInput
        label={t(texts.search)}
        value={text}
        onChange={(event) => onSearch(event.target.value)}
      />
      <FilterGroup
        {...groupProps}
        name="time"
        label={t(texts.time)}
        choices={ACTIVITY_TIME_FILTERS.map(({ value, label }) => ({ value, label: t(label) }))}
      />
      <FilterGroup
        {...groupProps}
        name="state"
        label={t(commonWords.status)}
        choices={ACTIVITY_STATE_FILTERS.map(({ value, label }) => ({ value, label: t(label) }))}
      />
      <FilterGroup
        {...groupProps}
        name="project"
        label={t(texts.project)}
        choices={[
          { value: ALL_PROJECTS, label: t(commonWords.all), count: counts?.all },
          ...projects.map(({ project_id: value, name = value }) => ({
            value,
            label: name,
            count: counts && (value in counts.byProject ? counts.byProject[value] : 0),
          })),
        ]}
      />
    </aside>
  );
});

interface FilterGroupProps extends Pick<ActivityFilterColumnProps, 'chosen' | 'onChoose'> {
  name: FilterName;
  label: string;
  choices: readonly { value: string; label: string; count?: number }[];
}

function FilterGroup({ name, label, choices, chosen, onChoose }: FilterGroupProps) {
  return (
    <>
      <div className="ac-g" aria-hidden>
        {label}
      </div>
      <RadioChoices
        className="ac-f"
        name={`activity-${name}`}
        label={label}
        value={chosen[name]}
        onChange={(value) => onChoose(name, value)}
        options={choices.map((choice) => ({
          value: choice.value,
          title: (
            <>
              <span className="cut" title={choice.label}>
                {choice.label}
              </span>
              {choice.count !== undefined && <span className="num">{choice.count}</span>}
            </>
          ),
        }))}
      />
    </>
  );
}
