/*
 * Puts the top folder of a project under a heading. With `localOnly` a notice stands in its place
 * and DirectoryView isn't mounted, so nothing is requested. The key by project gives another
 * project a fresh view without the former one's entries.
 */
import { useT } from '#kit/text/useT.ts';
import { SettingsSection } from '#kit/ui/index.ts';
import { NotOnCloudNotice } from '../notices.tsx';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';
import { DirectoryView } from './DirectoryView.tsx';

export interface FilesCardProps {
  projectId: string;
  /** The project's files are on a computer only. */
  localOnly: boolean;
}

/** The files in the project's own folder. */
export function FilesCard({ projectId, localOnly }: FilesCardProps) {
  const t = useT();
  return (
    <section aria-label={t(texts.files)}>
      <SettingsSection title={t(texts.files)} />
      {localOnly ? (
        <div className="sgroup">
          <NotOnCloudNotice what="files" />
        </div>
      ) : (
        <DirectoryView key={projectId} projectId={projectId} path="" />
      )}
    </section>
  );
}
