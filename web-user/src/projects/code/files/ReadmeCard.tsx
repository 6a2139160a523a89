/*
 * Reads a README and draws it with the same FileBody as the file viewer, but without a mode
 * switch, copy button or size. The caller picks the file and passes its path and name.
 */
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { Icon } from '#kit/ui/index.ts';
import { FileBody, openedFile, useFileMode } from '#panel/files/index.ts';
import '../code.css';
import { fileNotes } from './fileNotes.ts';
import { useOpenFile } from './useOpenFile.ts';

export interface ReadmeCardProps {
  projectId: string;
  path: string;
  name: string;
}

/** A folder's README below its files. Nothing while it loads, or when there is nothing to read. */
export function ReadmeCard({ projectId, path, name }: ReadmeCardProps) {
  const { api } = useAppServices();
  const onOpenFile = useOpenFile(projectId);
  // The error isn't taken up: a failed reading leaves `data` undefined, and the card stays away.
  const { data } = useAsyncData(
    () => api.call('project.ReadFile', { project_id: projectId, path }),
    [api, projectId, path],
  );
  const file = useMemo(() => data && openedFile(path, data), [path, data]);
  const [mode] = useFileMode(file);
  // Covers a file not yet read, one of another kind and an empty text. It stands after the hooks,
  // which must run on each render.
  if (file?.kind !== 'text' || file.text === '') return null;

  return (
    <section className="sgroup pc-viewer" aria-label={name}>
      <header>
        <Icon name="file" size={16} />
        <b className="cut">{name}</b>
      </header>
      <FileBody path={path} file={file} mode={mode} onOpenFile={onOpenFile} notes={fileNotes} />
    </section>
  );
}
