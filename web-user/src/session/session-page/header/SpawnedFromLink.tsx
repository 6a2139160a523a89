import { Link } from 'react-router';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { headerTexts as texts } from './headerTexts.ts';
import { useParentSessionTitle } from './parentSession.ts';

/** Leads to the chat whose agent began this one, as long as there is one. */
export function SpawnedFromLink({ parentId }: { parentId: string }) {
  const t = useT();
  const title = useParentSessionTitle(parentId);
  const name = title?.trim();
  const face = (
    <>
      <Icon name="fork" size={13} />
      <span>{name ? t(texts.spawnedFrom, { title: name }) : t(texts.spawnedOther)}</span>
    </>
  );
  if (title === null) return <span className="chat-parent">{face}</span>;
  return (
    <Link className="chat-parent" to={`/sessions/${parentId}`} data-tip={t(texts.openParent)}>
      {face}
    </Link>
  );
}
