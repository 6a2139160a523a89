import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { ReactNode } from 'react';
import type { AppServices } from '#app/appServices.ts';
import type { DrawerMenuItem, DrawerTabType } from '#app/drawer/index.ts';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { translate } from '#kit/text/language.ts';
import type { Translate } from '#kit/text/useT.ts';
import { Icon, type IconName } from '#kit/ui/index.ts';

interface TabKind {
  label: TextPair;
  icon: IconName;
  /** Several may be open at once. */
  multiple?: true;
  /** Opened elsewhere, never from the general menu. */
  addable?: false;
}

const KINDS: Readonly<Record<DrawerTabType, TabKind>> = {
  changes: { label: rightPanelTexts.changes, icon: 'diff' },
  files: { label: rightPanelTexts.files, icon: 'folder' },
  preview: { label: rightPanelTexts.browser, icon: 'globe', multiple: true },
  computer: { label: rightPanelTexts.cloudServer, icon: 'computer' },
  sideChat: { label: rightPanelTexts.sideChat, icon: 'chat' },
  subagent: { label: rightPanelTexts.subagents, icon: 'chat', multiple: true, addable: false },
};

/** Lets the drawer show a kind of tab, from the feature that has its content. Returns the removal. */
export function registerDrawerTab(
  { registries }: Pick<AppServices, 'registries'>,
  type: DrawerTabType,
  view: (props: DrawerTabProps) => ReactNode,
): () => void {
  const { label, ...kind } = KINDS[type];
  return registries.drawerTabs.register({
    ...kind,
    id: type,
    type,
    get label() {
      return translate(label);
    },
    view,
  });
}

/** The entry that opens a kind of tab. */
export function drawerMenuItem(
  t: Translate,
  type: DrawerTabType,
  { disabled, onSelect }: Pick<DrawerMenuItem, 'disabled' | 'onSelect'>,
): DrawerMenuItem {
  const { label, icon } = KINDS[type];
  return { key: type, label: t(label), icon: <Icon name={icon} size={15} />, disabled, onSelect };
}
