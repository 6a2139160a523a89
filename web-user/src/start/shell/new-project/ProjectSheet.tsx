import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  NewLocalProjectSheet,
  NewProjectSheet,
  type NewProjectSheetProps,
} from '#projects/create/index.ts';
import { useProjectImportHost } from './useProjectImportHost.tsx';

export interface ProjectSheetProps {
  /** What it makes, and what it begins with. */
  sheet:
    | { kind: 'local' }
    | ({ kind: 'cloud' } & Pick<NewProjectSheetProps, 'initialSource' | 'initialRepos'>);
  onClose: () => void;
}

/** One of the sheets that make a project, at home in the shell. */
export function ProjectSheet({ sheet, onClose }: ProjectSheetProps) {
  const host = useProjectImportHost();
  const { localProjects } = useAppServices().platform;
  const { kind, ...initial } = sheet;
  if (kind === 'cloud') return <NewProjectSheet host={host} onClose={onClose} {...initial} />;
  return (
    localProjects && (
      <NewLocalProjectSheet host={host} localProjects={localProjects} onClose={onClose} />
    )
  );
}
