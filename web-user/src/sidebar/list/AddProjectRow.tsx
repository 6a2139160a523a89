import { sidebarTexts, type SidebarPart } from '#app/session-lists/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Badge, Icon } from '#kit/ui/index.ts';

export interface AddProjectRowProps {
  part: SidebarPart;
  isLocked: boolean;
  onAdd: (part: SidebarPart) => void;
}

/** The way to the first project of a part. */
export function AddProjectRow({ part, isLocked, onAdd }: AddProjectRowProps) {
  const t = useT();
  return (
    <button
      type="button"
      className="sb-ghost"
      data-part={part}
      data-tip={isLocked ? t(sidebarTexts.cloudNeedTip) : undefined}
      onClick={() => onAdd(part)}
    >
      <Icon name="plus" size={14} />
      {t(part === 'cloud' ? sidebarTexts.cloudAdd : sidebarTexts.localAdd)}
      {isLocked && <Badge>{t(sidebarTexts.cloudNeed)}</Badge>}
    </button>
  );
}
