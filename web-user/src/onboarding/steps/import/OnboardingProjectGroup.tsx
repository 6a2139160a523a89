import { memo, useRef } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { classNames, Icon, TriStateCheckbox } from '#kit/ui/index.ts';
import { onboardingTexts as texts } from '../onboardingTexts.ts';
import type { ImportCandidateProject } from './importCandidates.ts';
import { daysAgo, projectCheckState } from './importSelection.ts';

/** How many more are shown at a time. */
export const SESSIONS_MORE_STEP = 20;

export interface OnboardingProjectGroupProps {
  project: ImportCandidateProject;
  /** The ids of its chosen sessions. */
  chosen: ReadonlySet<string>;
  open: boolean;
  /** How many sessions are in the page; none before the group was first opened. */
  shown: number;
  now: number;
  disabled: boolean;
  onToggle: (project: ImportCandidateProject) => void;
  onSession: (key: string, sessionId: string) => void;
  onExpand: (project: ImportCandidateProject, group: HTMLElement) => void;
  onMore: (project: ImportCandidateProject) => void;
}

/** One folder with its sessions. It is drawn anew only when its own facts change. */
export const OnboardingProjectGroup = memo(function OnboardingProjectGroup(
  props: OnboardingProjectGroupProps,
) {
  const { project, chosen, open, shown, now, disabled } = props;
  const { onToggle, onSession, onExpand, onMore } = props;
  const { key, name, path, sessions } = project;
  const t = useT();
  const group = useRef<HTMLElement>(null);
  const state = projectCheckState(project, chosen);
  const counts = { k: chosen.size, n: sessions.length };
  const hidden = sessions.length - shown;

  return (
    <section ref={group} className={classNames('ob-pj', open && 'open')}>
      <div className="ob-h">
        <TriStateCheckbox
          state={state}
          disabled={disabled}
          label={name}
          onToggle={() => onToggle(project)}
        />
        <button
          type="button"
          aria-expanded={open}
          onClick={() => group.current && onExpand(project, group.current)}
        >
          <span>
            <b className="cut">{name}</b>
            <small className="cut">{path}</small>
          </span>
          <small>
            {t(state === 'mix' ? texts.sessionsPart : texts.sessions, counts)} ·{' '}
            {dayText(sessions[0]?.at ?? now, now, t)}
          </small>
          <Icon name="chev" size={13} />
        </button>
      </div>
      {shown > 0 && (
        <div hidden={!open}>
          <ul>
            {sessions.slice(0, shown).map(({ id, title, at }) => (
              <li key={id}>
                <label>
                  <input
                    type="checkbox"
                    checked={chosen.has(id)}
                    disabled={disabled}
                    onChange={() => onSession(key, id)}
                  />
                  <span className="cut">{title}</span>
                  <small>{dayText(at, now, t)}</small>
                </label>
              </li>
            ))}
          </ul>
          {hidden > 0 && (
            <button type="button" className="ob-more" onClick={() => onMore(project)}>
              {t(texts.more, { k: Math.min(SESSIONS_MORE_STEP, hidden), n: sessions.length })}
            </button>
          )}
        </div>
      )}
    </section>
  );
});

function dayText(at: number, now: number, t: Translate): string {
  const d = daysAgo(at, now);
  if (d === 0) return t(texts.today);
  return d === 1 ? t(commonWords.yesterday) : t(texts.daysAgo, { d });
}
