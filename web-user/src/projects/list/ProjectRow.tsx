import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { memo, useId, useRef, type RefObject } from 'react';
import { Link } from 'react-router';
import { sessionActivityTime, timeAgo } from '#app/sessions/index.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { Badge, Icon, IconButton } from '#kit/ui/index.ts';
import { projectTexts } from '../texts.ts';
import { listTexts as texts } from './listTexts.ts';
import {
  activitySparkline,
  chatCountOf,
  projectLastActivity,
  SPARKLINE,
} from './projectActivity.ts';
import { projectNoticeBadge } from './projectBadge.ts';
import { projectSourceIcon, projectSourceNames } from './projectSources.ts';
import { ProjectTile } from './ProjectTile.tsx';

export interface ProjectRowProps {
  project: Project;
  /** Of this project. */
  sessions: readonly Session[];
  nowMs: number;
  isMenuOpen: boolean;
  /** The button for the menu was pressed. Without it there is none. */
  onMenu?: (projectId: string, anchor: RefObject<HTMLElement | null>) => void;
}

/** One project of the list. It is drawn again only when something of its own changes. */
export const ProjectRow = memo(function ProjectRow(props: ProjectRowProps) {
  const { project, sessions, nowMs, isMenuOpen, onMenu } = props;
  const { project_id: id, name = id } = project;
  const t = useT();
  const nameId = useId();
  const more = useRef<HTMLButtonElement>(null);
  const sources = projectSourceNames(project);
  const failure = project.state === 'failed' ? projectNoticeBadge(project) : undefined;

  return (
    <li className="pj-row" data-project={id} data-menu={isMenuOpen || undefined}>
      <Link className="pj-a" to={`/projects/${encodeURIComponent(id)}`}>
        <ProjectTile name={name} />
        <span className="pj-n">
          <b>
            <span id={nameId} className="cut">
              {name}
            </span>
            {failure && <Badge tone={failure.tone}>{t(failure.label)}</Badge>}
          </b>
          {sources && (
            <small>
              <Icon name={projectSourceIcon(project)} size={13} />
              <span className="cut">{sources}</span>
            </small>
          )}
        </span>
        <span className="pj-m">
          {lastUse(projectLastActivity(project, sessions), nowMs, t)}
          <span aria-hidden>·</span>
          <span className="pj-c">
            <Icon name="chat" size={13} />
            {chatCountOf(sessions)}
          </span>
        </span>
        <svg
          className="pj-spark"
          viewBox={`0 0 ${SPARKLINE.width} ${SPARKLINE.height}`}
          preserveAspectRatio="none"
          aria-hidden
        >
          <polyline points={activitySparkline(sessions.map(sessionActivityTime), nowMs)} />
        </svg>
      </Link>
      {onMenu && (
        <IconButton
          ref={more}
          icon="more"
          label={t(projectTexts.moreActions)}
          aria-describedby={nameId}
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          onClick={() => onMenu(id, more)}
        />
      )}
    </li>
  );
});

function lastUse(time: string, nowMs: number, t: Translate): string {
  const ago = timeAgo(time, nowMs);
  return ago.en ? t(texts.updated, { ago: t(ago) }) : t(texts.notUsed);
}
