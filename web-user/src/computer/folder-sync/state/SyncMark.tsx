import { useT } from '#kit/text/useT.ts';
import { SyncGlyph } from './SyncGlyph.tsx';
import { useSyncLook } from './useSyncLook.ts';

export interface SyncMarkProps {
  projectId: string;
  /** In the sidebar it shows only what isn't as usual. */
  where: 'sidebar' | 'title';
}

/** Beside a project or a chat: how the project's folder here is kept in step. */
export function SyncMark({ projectId, where }: SyncMarkProps) {
  const t = useT();
  const shown = useSyncLook(projectId, where === 'title');
  if (!shown || (where === 'sidebar' && shown.look.look === 'ok')) return null;
  const text = t(shown.look.text);
  return (
    <span className="sync-mark" role="img" aria-label={text} data-tip={text}>
      <SyncGlyph {...shown.look} />
    </span>
  );
}
