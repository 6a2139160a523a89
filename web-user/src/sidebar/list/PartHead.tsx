import { memo, useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { partOfGroup, sidebarTexts, type SidebarPart } from '#app/session-lists/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, IconButton } from '#kit/ui/index.ts';
import { OrganizeButton } from '../menus/index.ts';
import { partFoldKey } from './foldStore.ts';
import { GroupMark } from './GroupMark.tsx';
import { ListHead } from './ListHead.tsx';
import type { ListPart } from './sections.ts';

/** The ways to a new project. Without them there are no buttons for it. */
export interface AddProject {
  onAddProject?: (part: SidebarPart) => void;
  /** Wherever it is going to be. */
  onNewProject?: () => void;
}

export interface PartHeadProps extends AddProject {
  part: ListPart;
  /** This computer can have projects in local folders. */
  canLocal: boolean;
}

/** The head of all projects in the cloud, of those on computers, or of all chats in one list. */
export const PartHead = memo(function PartHead(props: PartHeadProps) {
  const { part, canLocal, onAddProject, onNewProject } = props;
  const t = useT();
  const { title, tip, add } = textsOf(part, canLocal);

  function addProject(): void {
    if (part !== 'flat') onAddProject?.(part);
    else if (onNewProject) onNewProject();
    else onAddProject?.('cloud');
  }
  const canAdd = onAddProject || (part === 'flat' && onNewProject);

  return (
    <ListHead
      title={t(title)}
      tip={tip && t(tip)}
      foldKey={partFoldKey(part)}
      part={part}
      mark={<PartMark part={part} />}
    >
      {part !== 'local' && <OrganizeButton />}
      {canAdd && add && (
        <IconButton
          icon={<Icon name="plus" size={14} />}
          size="sm"
          label={t(add)}
          onClick={addProject}
        />
      )}
    </ListHead>
  );
});

function textsOf(part: ListPart, canLocal: boolean) {
  const { recent, projectNew, cloud, cloudTip, cloudNew } = sidebarTexts;
  const { local, localTip, localTipRemote, localNew } = sidebarTexts;
  switch (part) {
    case 'flat':
      return { title: recent, add: projectNew };
    case 'cloud':
      return { title: cloud, tip: cloudTip, add: cloudNew };
    case 'local':
      return canLocal
        ? { title: local, tip: localTip, add: localNew }
        : { title: local, tip: localTipRemote };
    default:
      return part satisfies never;
  }
}

function PartMark({ part }: { part: ListPart }) {
  const groups = useStore(useAppServices().stores.sidebar, (state) => state.groups);
  const ids = useMemo(
    () =>
      Object.keys(groups).flatMap((id) => ((partOfGroup(id) ?? id) === part ? groups[id]! : [])),
    [groups, part],
  );
  return <GroupMark ids={ids} />;
}
