import type { Project } from '@qd/contracts/project.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import type { PlanPurpose } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { ErrorBanner, useLatest } from '#kit/ui/index.ts';
import type { ProjectImportHost } from './projectImportHost.ts';
import { createTexts as texts } from './texts.ts';

export interface Created {
  project: Project;
  /** What to say of it, unless its page says it all. */
  news?: TextPair;
}

export interface CreationOptions {
  host: Pick<
    ProjectImportHost,
    'requireVm' | 'onPlanRequired' | 'guidanceOf' | 'reloadProjects' | 'openProject' | 'toast'
  >;
  onClose: () => void;
  create: () => Promise<Created>;
  /** The project is there, and what was typed for it is no longer needed. */
  onCreated?: () => void;
  /** What the project is for, if it needs the cloud server. */
  purpose?: PlanPurpose;
}

export interface Creation {
  start: () => void;
  /** Goes on to a project that is there, and closes the sheet: false if the user had closed it. */
  finish: (projectId: string) => Promise<boolean>;
  isBusy: boolean;
  /** Why there is no project yet, and what the user can do about it. */
  notice: ReactNode;
  clearNotice: () => void;
}

/** Makes the project of an open sheet, and closes the sheet when it is there. */
export function useCreation(options: CreationOptions): Creation {
  const t = useT();
  const [isBusy, setBusy] = useState(false);
  const latest = useLatest({ ...options, isBusy });
  const [error, setError] = useState<unknown>();
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  async function start(): Promise<void> {
    // This may run long after it was asked for, when the cloud server is there at last. What counts
    // is what the sheet shows then, if it is still open.
    if (!isOpen.current || latest.current.isBusy) return;
    const { host, create, purpose } = latest.current;
    if (purpose && !host.requireVm(() => void start(), purpose)) return;
    setBusy(true);
    setError(undefined);
    try {
      const { project, news } = await create();
      const hasOpened = await finish(project.project_id);
      latest.current.onCreated?.();
      const text = news ?? (hasOpened ? undefined : texts.created);
      if (text) host.toast(t(text, { name: project.name ?? '' }));
    } catch (failure) {
      const intent = purpose?.intent;
      if (intent && isApiErrorCode(failure, 'PLAN_REQUIRED')) host.onPlanRequired(intent);
      setError(failure);
    }
    setBusy(false);
  }

  async function finish(projectId: string): Promise<boolean> {
    await latest.current.host.reloadProjects();
    // Whoever has closed the sheet by now is somewhere else, and stays there.
    if (!isOpen.current) return false;
    await latest.current.host.openProject(projectId);
    if (isOpen.current) latest.current.onClose();
    return true;
  }

  const guidance = error !== undefined && options.host.guidanceOf(error);
  return {
    start: () => void start(),
    finish,
    isBusy,
    notice: guidance || (
      <ErrorBanner
        error={error}
        format={(failure) => t(texts.createFailed, { error: uiErrorText(failure) })}
      />
    ),
    clearNotice: () => setError(undefined),
  };
}
