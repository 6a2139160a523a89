import { partOfGroup, SIDEBAR_PARTS, type SidebarPart } from '#app/session-lists/index.ts';

/** A part of the sidebar with a head of its own. `flat` has all chats in one list. */
export type ListPart = SidebarPart | 'flat';

/** What the sidebar draws, from top to bottom. */
export type Section =
  | { kind: 'head'; part: ListPart }
  /** Offers the first project of a part. */
  | { kind: 'add'; part: SidebarPart }
  /** `part` is the one that hides the group while it is folded. */
  | { kind: 'group'; id: string; part?: ListPart };

export interface SectionOptions {
  groupOrder: readonly string[];
  hasPinned: boolean;
  /** Some group has a chat, or is about to get one. */
  hasChats: boolean;
  /** The first answer is there. Before it nobody knows whether a part is empty. */
  isLoaded: boolean;
  /** Projects can be added here. */
  canAdd: boolean;
  /** This computer can have projects in local folders. */
  canLocal: boolean;
}

export function listSections(options: SectionOptions): Section[] {
  const { groupOrder, hasPinned, hasChats, isLoaded, canAdd, canLocal } = options;
  const used = new Set(groupOrder.map(partOfGroup));
  const empty = SIDEBAR_PARTS.filter((part) => {
    if (used.has(part) || !isLoaded) return false;
    // The first head also has the ways to arrange the list.
    return part === 'cloud' ? canAdd || hasChats : canAdd && canLocal;
  });

  return groupOrder.flatMap((id, index): Section[] => {
    const part = partOfGroup(id);
    if (part) {
      const isFirst = partOfGroup(groupOrder[index - 1] ?? '') !== part;
      const group = { kind: 'group', id, part } as const;
      return isFirst ? [{ kind: 'head', part }, group] : [group];
    }
    switch (id) {
      case 'pinned':
        return hasPinned ? [{ kind: 'group', id }] : [];
      case 'flat':
        if (!hasChats && !isLoaded) return [];
        return [
          { kind: 'head', part: id },
          { kind: 'group', id, part: id },
        ];
      default:
        return [
          ...empty.flatMap((each): Section[] => [
            { kind: 'head', part: each },
            ...(canAdd ? [{ kind: 'add', part: each } as const] : []),
          ]),
          ...(hasChats ? [{ kind: 'group', id } as const] : []),
        ];
    }
  });
}
