/*
 * Renders the plus button and its popup menu for opening a tab in a session's drawer. The
 * registered tab kinds pass through `useOpenItems`, which turns each into a row whose selection
 * calls `drawer.open` on the bus. A caller's `arrange` may regroup the rows before `MenuGroups`
 * draws them. A failed call ends as an error toast and is not thrown on.
 */
import { DrawerTabUnavailableError } from '@qd/core/commands/drawer.ts';
import { Fragment, useRef, useState, type ReactNode } from 'react';
import { useAppServices } from '../AppServicesProvider.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton, Menu, MenuItem, MenuSection, useToast } from '#kit/ui/index.ts';
import { DrawerIcon, useTabDefs } from './drawerFaces.tsx';
import { drawerPanelTexts } from './drawerPanelTexts.ts';

/** Something that the drawer can open. */
export interface DrawerMenuItem {
  key: string;
  label: string;
  icon?: ReactNode;
  /** Stands at the end of the row. */
  hint?: string;
  disabled?: boolean;
  onSelect: () => void;
}

export interface DrawerMenuGroup {
  key: string;
  label?: string;
  items: readonly DrawerMenuItem[];
}

/** Arranges what the menu offers. */
export type ArrangeDrawerMenu = (items: readonly DrawerMenuItem[]) => readonly DrawerMenuGroup[];

export interface NewTabMenuProps {
  sessionId: string;
  arrange?: ArrangeDrawerMenu;
}

export function NewTabMenu({ sessionId, arrange }: NewTabMenuProps) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const label = t(drawerPanelTexts.newTab);
  return (
    <>
      <IconButton
        ref={button}
        className="ib dw-add"
        icon="plus"
        label={label}
        aria-haspopup="menu"
        onClick={() => setIsOpen((open) => !open)}
      />
      <Menu
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={button}
        label={label}
        align="end"
        autoFocus
        className="dw-menu"
      >
        <MenuGroups sessionId={sessionId} arrange={arrange} />
      </Menu>
    </>
  );
}

function MenuGroups({ sessionId, arrange }: NewTabMenuProps) {
  const t = useT();
  const items = useOpenItems(sessionId);
  // Without `arrange` the optional call gives undefined, and a single group takes all the items.
  // An empty array from `arrange` is kept as it is and leaves the menu empty.
  const groups = arrange?.(items) ?? [{ key: 'open', label: t(commonWords.open), items }];
  // Groups without items are dropped first, so that no section title stands alone.
  return groups
    .filter((group) => group.items.length > 0)
    .map((group) => (
      <Fragment key={group.key}>
        {group.label && <MenuSection>{group.label}</MenuSection>}
        {group.items.map(({ key, label, icon, hint, disabled, onSelect }) => (
          <MenuItem key={key} icon={icon} meta={hint} disabled={disabled} onSelect={onSelect}>
            {label}
          </MenuItem>
        ))}
      </Fragment>
    ));
}

/** The kinds of tabs that features let the user open. */
export function useOpenItems(sessionId: string): DrawerMenuItem[] {
  // The labels are in the language of the moment.
  const t = useT();
  const toast = useToast();
  const { bus } = useAppServices();

  // A failure of the call is caught here, which is why `onSelect` can drop the promise with
  // `void`.
  async function open(type: string): Promise<void> {
    try {
      await bus.call('drawer.open', { type, sessionId });
    } catch (error) {
      // Tells a tab that can't be had here from any other failure, since the user reads a
      // different text for each.
      const isMissing = error instanceof DrawerTabUnavailableError;
      toast(t(isMissing ? drawerPanelTexts.unavailable : drawerPanelTexts.openFailed), {
        error: true,
      });
    }
  }

  // Only an explicit `addable: false` hides a kind; a definition that leaves the field out is
  // offered.
  return useTabDefs()
    .filter(({ addable }) => addable !== false)
    .map(({ type, label, icon }) => ({
      key: type,
      label,
      icon: <DrawerIcon name={icon} size={15} />,
      onSelect: () => void open(type),
    }));
}
