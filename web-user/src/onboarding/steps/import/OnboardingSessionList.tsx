import { useCallback, useEffect, useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { prefersReducedMotion, TriStateCheckbox } from '#kit/ui/index.ts';
import { onboardingTexts as texts } from '../onboardingTexts.ts';
import type { ImportCandidateProject } from './importCandidates.ts';
import { chosenIn, selectionSummary, type ImportSelection } from './importSelection.ts';
import { OnboardingProjectGroup, SESSIONS_MORE_STEP } from './OnboardingProjectGroup.tsx';
import './importStep.css';

const SESSIONS_SHOWN_FIRST = 8;
/** An opened group has its height by then. */
const OPENED_AFTER_MS = 240;

export interface OnboardingSessionListProps {
  projects: readonly ImportCandidateProject[];
  sel: ImportSelection;
  now: number;
  disabled: boolean;
  onToggleAll: () => void;
  onToggle: (project: ImportCandidateProject) => void;
  onSession: (key: string, sessionId: string) => void;
}

/** What can be imported, by folder. */
export function OnboardingSessionList(props: OnboardingSessionListProps) {
  const { projects, sel, now, disabled, onToggleAll, onToggle, onSession } = props;
  const t = useT();
  const { np, ns, all } = selectionSummary(projects, sel);
  const box = useRef<HTMLDivElement>(null);
  const head = useRef<HTMLElement>(null);
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set());
  const [shown, setShown] = useState<ReadonlyMap<string, number>>(new Map());
  const scrolling = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(scrolling.current), []);

  const onExpand = useCallback(({ key, sessions }: ImportCandidateProject, group: HTMLElement) => {
    const isOpening = !group.querySelector('[aria-expanded=true]');
    setOpen((held) => {
      const next = new Set(held);
      if (!next.delete(key)) next.add(key);
      return next;
    });
    // From now on the sessions are in the page, and stay there.
    setShown((held) =>
      held.has(key)
        ? held
        : new Map(held).set(key, Math.min(SESSIONS_SHOWN_FIRST, sessions.length)),
    );
    clearTimeout(scrolling.current);
    if (!isOpening) return;
    scrolling.current = setTimeout(
      () => {
        if (box.current && head.current) showGroup(box.current, head.current, group);
      },
      prefersReducedMotion() ? 0 : OPENED_AFTER_MS,
    );
  }, []);
  const onMore = useCallback(({ key, sessions }: ImportCandidateProject) => {
    setShown((held) =>
      new Map(held).set(key, Math.min((held.get(key) ?? 0) + SESSIONS_MORE_STEP, sessions.length)),
    );
  }, []);

  return (
    <div ref={box} className="ob-b">
      <header ref={head}>
        <label>
          <TriStateCheckbox state={all} disabled={disabled} onToggle={onToggleAll} />
          {t(texts.selectAll)}
        </label>
        <small>{ns > 0 ? t(texts.picked, { np, ns }) : t(texts.none)}</small>
      </header>
      {projects.map((project) => (
        <OnboardingProjectGroup
          key={project.key}
          project={project}
          now={now}
          disabled={disabled}
          onToggle={onToggle}
          onSession={onSession}
          onExpand={onExpand}
          onMore={onMore}
          chosen={chosenIn(sel, project.key)}
          open={open.has(project.key)}
          shown={shown.get(project.key) ?? 0}
        />
      ))}
    </div>
  );
}

/** Brings an opened group into view, from its head on where it is longer than the box. */
function showGroup(box: HTMLElement, head: HTMLElement, group: HTMLElement) {
  const top = group.offsetTop - head.offsetHeight;
  const bottom = group.offsetTop + group.offsetHeight;
  if (bottom <= box.scrollTop + box.clientHeight) return;
  box.scrollTo({
    top: Math.min(top, bottom - box.clientHeight),
    behavior: prefersReducedMotion() ? 'auto' : 'smooth',
  });
}
