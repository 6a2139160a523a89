/*
 * Draws a button whose menu switches the sidebar between its arrangements. The current one is read
 * from the synced preferences. Picking another shows a toast, sees to the focus and sends the
 * change, with a second toast if that fails.
 */
import type { SidebarOrg } from '@qd/contracts/sidebar.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { sidebarTexts as texts, useSidebarSync } from '#app/session-lists/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Icon,
  IconButton,
  Menu,
  MenuItem,
  MenuSubmenu,
  useToast,
  type IconName,
} from '#kit/ui/index.ts';

interface Choice {
  org: SidebarOrg;
  icon: IconName;
  text: TextPair;
  /**
   * Shown as soon as the choice is made, before it is saved.
   */
  doneText: TextPair;
}

const CHOICES: readonly Choice[] = [
  { org: 'project', icon: 'folder', text: texts.orgProject, doneText: texts.orgToProject },
  { org: 'flat', icon: 'list', text: texts.orgFlat, doneText: texts.orgToFlat },
];

/** Lets the user choose between chats by project and all of them in one list. */
export function OrganizeButton() {
  const t = useT();
  const toast = useToast();
  const { data, updatePrefs } = useSidebarSync();
  // Counts as `project` while there are no preferences or they name no arrangement, so picking
  // that entry then sends nothing.
  const current = useStore(data, ({ prefs }) => prefs?.org ?? 'project');
  const [isOpen, setOpen] = useState(false);
  // Anchors the menu, and tells after a switch whether this button is still mounted.
  const button = useRef<HTMLButtonElement>(null);

  async function organize({ org, doneText }: Choice): Promise<void> {
    if (org === current) return;
    toast(t(doneText));
    // The other arrangement has a button of its own.
    requestAnimationFrame(() => {
      // React clears the ref on unmount. Only then does the focus go to the button that has taken
      // over; one that stayed mounted is left alone.
      if (!button.current) document.querySelector<HTMLElement>('.sb-organize')?.focus();
    });
    try {
      // The first toast didn't wait for this. Catching the failure here also matters because the
      // menu item drops the promise, so nobody else would handle a rejection.
      await updatePrefs({ org });
    } catch {
      toast(t(texts.failed, { error: t(texts.orgTitle) }), { error: true });
    }
  }

  return (
    <>
      <IconButton
        ref={button}
        className="sb-organize"
        icon={<Icon name="more" size={14} />}
        size="sm"
        label={t(texts.orgTitle)}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      <Menu
        open={isOpen}
        onClose={() => setOpen(false)}
        anchor={button}
        label={t(texts.orgMore)}
        autoFocus
      >
        <MenuSubmenu icon={<Icon name="sidebar" />} label={t(texts.orgTitle)}>
          {CHOICES.map((choice) => (
            <MenuItem
              key={choice.org}
              role="menuitemradio"
              aria-checked={choice.org === current}
              icon={<Icon name={choice.icon} />}
              meta={choice.org === current ? <Icon name="check" /> : undefined}
              onSelect={() => void organize(choice)}
            >
              {t(choice.text)}
            </MenuItem>
          ))}
        </MenuSubmenu>
      </Menu>
    </>
  );
}
