import type { TextPair } from '@qd/core/text.ts';
import { Fragment, type RefObject } from 'react';
import { usePlatformTerms } from '#app/platformHooks.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Icon,
  Menu,
  MenuItem,
  MenuSection,
  MenuSeparator,
  MoveItems,
  type Moves,
  useWideLayout,
} from '#kit/ui/index.ts';
import { revealTexts } from './revealProject.ts';

const texts = {
  actionsFor: { zh: '{name} 的项目操作', en: 'Actions for {name}' },
  pin: { zh: '置顶', en: 'Pin' },
  unpin: { zh: '取消置顶', en: 'Unpin' },
  edit: { zh: '编辑', en: 'Edit' },
  openGithub: { zh: '在 GitHub 中打开', en: 'Open on GitHub' },
  archive: { zh: '归档对话', en: 'Archive chats' },
  remove: { zh: '删除项目…', en: 'Delete project…' },
} satisfies Record<string, TextPair>;

export interface ProjectActionsMenuProps {
  name: string;
  /** The button that it hangs from. */
  anchor: RefObject<HTMLElement | null>;
  /** Opens at a point instead. */
  at?: { x: number; y: number };
  onClose: () => void;
  isPinned: boolean;

  // What isn't given isn't offered.
  onPin?: () => void;
  /** Where the user orders the projects. */
  moves?: Moves;
  onEdit?: () => void;
  /** Takes the place of `onReveal`. */
  onOpenGithub?: () => void;
  /** Shows the project's folder on this computer. */
  onReveal?: () => void;
  archive?: { count: number; run: () => void };
  onDelete?: () => void;
}

export function ProjectActionsMenu(props: ProjectActionsMenuProps) {
  const { name, anchor, at, onClose, isPinned } = props;
  const { onPin, moves, onEdit, onOpenGithub, onReveal, archive, onDelete } = props;
  const t = useT();
  const { fileManager } = usePlatformTerms();
  const isPhone = !useWideLayout();
  const groups = [
    (onPin || onEdit) && (
      <>
        {onPin && (
          <MenuItem icon={<Icon name={isPinned ? 'pin-fill' : 'pin'} />} onSelect={onPin}>
            {t(isPinned ? texts.unpin : texts.pin)}
          </MenuItem>
        )}
        {onEdit && (
          <MenuItem icon={<Icon name="settings" />} onSelect={onEdit}>
            {t(texts.edit)}
          </MenuItem>
        )}
      </>
    ),
    moves && <MoveItems moves={moves} hasIcons />,
    onOpenGithub && (
      <MenuItem icon={<Icon name="github" />} onSelect={onOpenGithub}>
        {t(texts.openGithub)}
      </MenuItem>
    ),
    !onOpenGithub && onReveal && (
      <MenuItem icon={<Icon name="folder-open" />} onSelect={onReveal}>
        {t(revealTexts[fileManager].label)}
      </MenuItem>
    ),
    archive && (
      <MenuItem
        icon={<Icon name="archive" />}
        meta={archive.count > 0 ? archive.count : undefined}
        aria-disabled={archive.count === 0}
        onSelect={archive.run}
      >
        {t(texts.archive)}
      </MenuItem>
    ),
    onDelete && (
      <MenuItem icon={<Icon name="close" />} danger="text" onSelect={onDelete}>
        {t(texts.remove)}
      </MenuItem>
    ),
  ].filter(Boolean);

  return (
    <Menu
      open
      anchor={anchor}
      onClose={onClose}
      label={t(texts.actionsFor, { name })}
      at={at}
      align="end"
      autoFocus
      header={isPhone && <MenuSection head>{name}</MenuSection>}
    >
      {groups.map((group, index) => (
        <Fragment key={index}>
          {index > 0 && <MenuSeparator />}
          {group}
        </Fragment>
      ))}
    </Menu>
  );
}
