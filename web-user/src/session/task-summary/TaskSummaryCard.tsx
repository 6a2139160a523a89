import type { PlanEntry } from '@qd/core/domain/fold/timelineItem.ts';
import { isSubagentEnded, type SubagentStatus } from '@qd/core/timeline/subagents.ts';
import type { ReactNode, Ref } from 'react';
import { inertProps } from '#app/frame/index.ts';
import { LineCount, rightPanelTexts } from '#app/sessions/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Chevron, classNames, Icon, IconButton } from '#kit/ui/index.ts';
import { SubagentAvatar, subagentTexts, type DecoratedSubagentView } from '../subagents/index.ts';
import { planStatusTexts } from '../timeline/index.ts';
import type { SourceChip } from './sourceChip.ts';
import './taskSummary.css';
import { taskSummaryTexts as texts } from './taskSummaryTexts.ts';

export interface TaskSummaryData {
  title: string;
  /** Absent until it is known. */
  changes?: { files: number; added: number; removed: number };
  plan?: readonly PlanEntry[];
  agents: readonly DecoratedSubagentView[];
  running: number;
  /** What the session serves. */
  procs: readonly { key: string; label: string; run?: () => void }[];
  pr?: { title: string; url: string };
  sources?: readonly SourceChip[];
}

export interface TaskSummaryCardProps {
  data: TaskSummaryData;
  isShown: boolean;
  isCollapsed: boolean;
  onToggleCollapsed: () => void;
  onClose: () => void;
  // What is missing leads nowhere in this session.
  onChanges?: () => void;
  onAgent?: (id: string) => void;
  onOpenPr: (url: string) => void;
  onSource: (source: SourceChip) => void;
  onAllSources?: () => void;
  ref?: Ref<HTMLElement>;
}

/** What has become of a task so far, in a card that lies over its page. */
export function TaskSummaryCard(props: TaskSummaryCardProps) {
  const { data, isShown, isCollapsed, onToggleCollapsed, onClose, ref } = props;
  const t = useT();
  return (
    <section
      ref={ref}
      className={classNames('task-summary', isShown && 'on', isCollapsed && 'is-min')}
      aria-label={t(texts.title)}
      {...inertProps(!isShown)}
    >
      <header className="task-summary-head">
        <button type="button" aria-expanded={!isCollapsed} onClick={onToggleCollapsed}>
          <span className="cut">{data.title}</span>
          <Chevron dir="right" open={!isCollapsed} />
        </button>
        <span className="task-summary-faces">
          {data.agents.map(({ id, pal, status }) => (
            <SubagentAvatar key={id} pal={pal} size={13} run={status === 'run'} />
          ))}
        </span>
        <IconButton
          size="sm"
          icon="close"
          label={t(texts.close)}
          data-tip={t(commonWords.close)}
          onClick={onClose}
        />
      </header>
      {!isCollapsed && <Sections {...props} />}
    </section>
  );
}

function Sections({
  data: { changes, plan, agents, running, procs, pr, sources = [] },
  onChanges,
  onAgent,
  onOpenPr,
  onSource,
  onAllSources,
}: TaskSummaryCardProps) {
  const t = useT();
  return (
    <>
      {(changes || onChanges) && (
        <Row icon="diff" className={changes?.files === 0 ? 'dim' : undefined} onClick={onChanges}>
          <span>{t(rightPanelTexts.changes)}</span>
          {changes && <ChangeCount {...changes} />}
        </Row>
      )}
      {plan && <Plan items={plan} agents={agents} />}
      {agents.length > 0 && <Agents agents={agents} running={running} onAgent={onAgent} />}
      {pr && (
        <Section title={t(texts.pullRequests)}>
          <Row icon="pr" onClick={() => onOpenPr(pr.url)}>
            <span>{pr.title}</span>
          </Row>
        </Section>
      )}
      {procs.length > 0 && (
        <Section title={t(texts.processes)}>
          {procs.map(({ key, label, run }) => (
            <Row key={key} icon="terminal" onClick={run}>
              <code className="cut">{label}</code>
              <i className="task-summary-live" />
            </Row>
          ))}
        </Section>
      )}
      {sources.length > 0 && (
        <Section title={t(texts.sources)}>
          {sources.map((source) => (
            <Row
              key={source.key}
              icon={source.kind === 'web' ? 'globe' : source.kind}
              onClick={source.url || onAllSources ? () => onSource(source) : undefined}
            >
              <span className="cut">{source.title}</span>
            </Row>
          ))}
          {onAllSources && (
            <Row icon="folders" className="dim" onClick={onAllSources}>
              <span>{t(texts.viewAll)}</span>
            </Row>
          )}
        </Section>
      )}
    </>
  );
}

interface SectionProps {
  title: string;
  /** Beside the title. */
  count?: string;
  children: ReactNode;
}

function Section({ title, count, children }: SectionProps) {
  return (
    <div className="task-summary-part">
      <h3>
        {title}
        {count && <span>{count}</span>}
      </h3>
      {children}
    </div>
  );
}

interface RowProps {
  icon: 'diff' | 'pr' | 'terminal' | 'globe' | 'image' | 'file' | 'folders';
  className?: string;
  /** Without it, the row only tells. */
  onClick?: () => void;
  children: ReactNode;
}

function Row({ icon, className, onClick, children }: RowProps) {
  return (
    <button
      type="button"
      className={classNames('task-summary-row', className)}
      disabled={!onClick}
      onClick={onClick}
    >
      <Icon name={icon} size={16} />
      {children}
    </button>
  );
}

function ChangeCount({ files, added, removed }: NonNullable<TaskSummaryData['changes']>) {
  const t = useT();
  return (
    <span className="task-summary-count">
      {files === 0 ? t(texts.none) : <LineCount add={added} del={removed} />}
    </span>
  );
}

/** As in the transcript. What is still to do has an empty ring. */
const STEP_ICONS: Partial<Record<NonNullable<PlanEntry['status']>, 'check' | 'close' | 'minus'>> = {
  completed: 'check',
  failed: 'close',
  skipped: 'minus',
};

interface PlanProps extends Pick<TaskSummaryData, 'agents'> {
  items: readonly PlanEntry[];
}

function Plan({ items, agents }: PlanProps) {
  const t = useT();
  const done = items.filter(({ status }) => status === 'completed' || status === 'skipped').length;
  return (
    <Section title={t(texts.plan)} count={`${done} / ${items.length}`}>
      <ul>
        {items.map(({ id, title = '', active_title: activeTitle, status }, index) => {
          const isActive = status === 'in_progress';
          const agent = agents.find(({ task }) => task === title);
          const icon = status && STEP_ICONS[status];
          return (
            <li key={id ?? index} className="task-summary-step" data-status={status}>
              <i aria-hidden>{icon && <Icon name={icon} size={12} />}</i>
              <span>
                <AnyText>{(isActive && activeTitle) || title}</AnyText>
                <span className="sr-only">{t(planStatusTexts[status ?? 'pending'])}</span>
              </span>
              {agent && <SubagentAvatar pal={agent.pal} size={13} run={agent.status === 'run'} />}
            </li>
          );
        })}
      </ul>
    </Section>
  );
}

type AgentsProps = Pick<TaskSummaryData, 'agents' | 'running'> &
  Pick<TaskSummaryCardProps, 'onAgent'>;

function Agents({ agents, running, onAgent }: AgentsProps) {
  const t = useT();
  const countOf = (end: SubagentStatus) => agents.filter(({ status }) => status === end).length;
  const counts = [
    { text: subagentTexts.nRunning, n: running },
    { text: subagentTexts.nDone, n: countOf('done') },
    { text: subagentTexts.nFailed, n: countOf('failed') },
    { text: subagentTexts.nStopped, n: countOf('stopped') },
  ].flatMap(({ text, n }) => (n > 0 ? t(text, { n }) : []));
  return (
    <Section title={t(rightPanelTexts.subagents)}>
      <div className="task-summary-agents">
        {agents.map(({ id, pal, name, task, taskMsg, status }) => {
          const state = t(isSubagentEnded(status) ? texts.ended : subagentTexts.running);
          return (
            <button
              key={id}
              type="button"
              aria-label={t(texts.openSubagent, { name })}
              data-tip={[name, taskMsg ? t(taskMsg) : task, state].join(' · ')}
              disabled={!onAgent}
              onClick={() => onAgent?.(id)}
            >
              <SubagentAvatar pal={pal} size={18} run={status === 'run'} />
            </button>
          );
        })}
        <small>{counts.join(' · ')}</small>
      </div>
    </Section>
  );
}
