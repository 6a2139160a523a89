import type { Project } from '@qd/contracts/project.ts';
import { useMemo } from 'react';
import {
  openEdits,
  settingsFormOf,
  settingsPatch,
  trimEdits,
  type ProjectSettingsValues,
  type SettingsEdits,
} from './settingsValues.ts';
import { useUnsaved } from './useUnsaved.ts';

/**
 * The settings as the user sees them: the project as it is now, and over it only what they changed
 * themselves. What others change meanwhile shows at once, and is never written back.
 */
export function useSettingsEdits(project: Project) {
  const stored = useMemo(() => settingsFormOf(project), [project]);
  const [edits, setEdits] = useUnsaved<SettingsEdits>(project.project_id, 'edits', {});
  // An edit ends when the project has its value: it was saved, or typed back.
  const open = openEdits(stored, edits);
  if (open !== edits) setEdits(open);

  return {
    values: { ...stored, ...open } satisfies ProjectSettingsValues,
    patch: settingsPatch(stored, open),
    change: (changes: SettingsEdits) => setEdits((current) => ({ ...current, ...changes })),
    discard: () => setEdits({}),
    /** Shows texts as they are stored, without outer blanks. */
    trim: () => setEdits(trimEdits),
  };
}
