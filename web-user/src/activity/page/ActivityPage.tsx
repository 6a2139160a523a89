import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';
import { useCallback, useEffect, useMemo, useState, type ComponentType } from 'react';
import { useLocation, useSearchParams } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useTextAsLeft } from '#app/asLeft.ts';
import { createPageMemory } from '#app/pageMemory.ts';
import { useServiceNow } from '#app/useServiceNow.ts';
import { useStore } from '#app/useStore.ts';
import { useSettled } from '#kit/ui/index.ts';
import './activity.css';
import { ActivityFilterColumn, type ActivityFilterColumnProps } from './ActivityFilterColumn.tsx';
import { queryOf, readFilters, type ActivityFilters } from './activityFilters.ts';
import { createActivityList, type ActivityList } from './activityList.ts';
import { ActivityTasks } from './ActivityTasks.tsx';
import { countByProject, isShown, withLiveState } from './activityView.ts';

export interface ActivityPageHost {
  call: ApiClient['call'];
  /** The top bar of the page. */
  Head: ComponentType;
  /** Absent while they load. */
  projects: readonly Project[] | undefined;
  /** All that the sidebar has loaded. */
  sessions: readonly Session[];
  userName: string;
  titleOf: (session: Session) => string;
}

const NO_PROJECTS: readonly Project[] = [];

/** So long after the last key the search begins. */
const SEARCH_DELAY_MS = 250;
/** Times are told by the minute. */
const CLOCK_MS = 60_000;

/** With all that the user had loaded, for Back. */
const lists = createPageMemory<ActivityList>(10);

/** The user's tasks in all projects, by day. Its address keeps the filters. */
export function ActivityPage(host: ActivityPageHost) {
  const { call, Head, projects, sessions, userName, titleOf } = host;
  const nowMs = useServiceNow(CLOCK_MS);
  const [address, setAddress] = useSearchParams();
  const [text, setText] = useTextAsLeft();
  const query = useSettled(queryOf(text), SEARCH_DELAY_MS);

  const { time, state, project } = readFilters(address, projects);
  const filters = useMemo<ActivityFilters>(
    () => ({ hours: time.hours, states: state.states, project, query }),
    [time, state, project, query],
  );
  const { key } = useLocation();
  const [list] = useState(() => lists.get(key) ?? createActivityList(call));
  useEffect(() => lists.set(key, list), [key, list]);
  useEffect(() => {
    void list.loadActivityPage(filters, true);
    return list.stop;
  }, [list, filters]);

  const loaded = useStore(list);
  const { byId, removed } = useStore(useAppServices().stores.sessions);
  const known = useMemo(() => withLiveState(sessions, byId), [sessions, byId]);
  const shown = withLiveState(loaded.sessions, byId).filter(
    (one) => !removed.has(one.session_id) && isShown(one, filters, nowMs),
  );
  const counts = useSame(
    useMemo(
      () => countByProject(known, { ...filters, titleOf, nowMs }),
      [known, filters, titleOf, nowMs],
    ),
  );
  const choose = useCallback<ActivityFilterColumnProps['onChoose']>(
    (name, value) =>
      setAddress(
        (before) => {
          before.set(name, value);
          return before;
        },
        { replace: true },
      ),
    [setAddress],
  );
  const chosen = useMemo(
    () => ({ time: time.value, state: state.value, project }),
    [time, state, project],
  );
  const isFiltered = query !== '' || state.value === 'archived';

  return (
    <div className="page-main">
      <Head />
      <div className="ac">
        <ActivityFilterColumn
          chosen={chosen}
          onChoose={choose}
          text={text}
          onSearch={setText}
          projects={projects ?? NO_PROJECTS}
          // The sidebar has no archived chats, and none would be wrong.
          counts={state.value === 'archived' ? undefined : counts}
        />
        <ActivityTasks
          projects={projects}
          userName={userName}
          titleOf={titleOf}
          nowMs={nowMs}
          sessions={shown}
          isLoading={loaded.isLoading}
          isOld={loaded.isOld}
          error={loaded.error}
          hasMore={loaded.cursors.size > 0}
          isNew={!isFiltered && known.every((one) => one.state === 'deleted')}
          onRetry={() => void list.loadActivityPage(filters, true)}
          onMore={() => void list.loadActivityPage(filters, false)}
        />
      </div>
    </div>
  );
}

/** The same object for as long as nothing in it changes, so that the news of a chat draws no filter. */
function useSame<Value extends object>(value: Value): Value {
  const [held, setHeld] = useState(value);
  if (held === value || deepEqual(held, value)) return held;
  setHeld(value);
  return value;
}
