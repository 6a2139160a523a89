import type { AttachmentView } from '@qd/core/timeline/rows.ts';
import { useMemo, useState, type RefObject } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { sideCodeType, type DrawerSide, type DrawerTabType } from '#app/drawer/index.ts';
import { useRegistryList } from '#app/useStore.ts';
import { previewStore } from '#panel/preview/model/index.ts';
import {
  showChangesAt,
  useSessionDrawer,
  type DrawerHandle,
  type FocusFile,
} from '#panel/session-drawer/index.ts';
import { useSideChatSide, type SideChatSide } from './useSideChatSide.ts';

export interface SidesOptions {
  sessionId: string;
  /** It shares the window with others, and has no right panel. */
  isPane: boolean;
  /** The chat belongs to no project, which would have files and changes. */
  isStandalone: boolean;
  /** Of the page's header. */
  menuButton: RefObject<HTMLElement | null>;
}

/** What can be looked at beside the chat. A function that is missing leads nowhere here. */
export interface Sides {
  drawer: DrawerHandle;
  /** Whether the panel can show anything at all. */
  isOffered: boolean;
  focusFile: FocusFile | undefined;
  openFile?: (path: string) => void;
  showFiles?: () => void;
  openAttachment?: (attachment: AttachmentView) => boolean;
  showChanges?: () => void;
  /** Shows what was changed in a file. */
  openChange?: (path: string) => void;
  showPreview?: () => void;
  /** By the tool call that started it. */
  openSubagent?: (toolCallId: string) => void;
  closePreview: () => void;
  sideChat: SideChatSide;
  toggle: (side: DrawerSide) => (() => void) | undefined;
}

/** The right panel of a session's page. Its sides are there once a feature has brought them. */
export function useSides(options: SidesOptions): Sides {
  const { sessionId, isPane, isStandalone, menuButton } = options;
  const drawer = useSessionDrawer(sessionId, !isPane);
  const { bus, registries } = useAppServices();
  const kinds = useRegistryList(registries.drawerTabs);
  const [focusFile, setFocusFile] = useState<FocusFile>();
  const types = isPane ? '' : kinds.map(({ type }) => type).join(' ');

  const { setSide, toggleSide, open, hide } = drawer;
  const actions = useMemo(() => {
    const isThere = (type: DrawerTabType) => {
      const isOfProject = type === 'files' || type === 'changes';
      return types.split(' ').includes(type) && !(isOfProject && isStandalone);
    };
    function show(file: Omit<FocusFile, 'n'>): void {
      setFocusFile((last) => ({ ...file, n: (last?.n ?? 0) + 1 }));
      setSide('files');
    }
    const openAttachment = ({ id: ref, name = ref, contentType, size }: AttachmentView) => {
      show({ path: '', att: { ref, name, contentType, size } });
      return true;
    };
    return {
      isOffered: types !== '',
      openFile: isThere('files') ? (path: string) => show({ path }) : undefined,
      showFiles: isThere('files') ? () => setSide('files') : undefined,
      openAttachment: isThere('files') ? openAttachment : undefined,
      showChanges: isThere('changes') ? () => setSide('changes') : undefined,
      openChange: isThere('changes')
        ? (path: string) => showChangesAt(bus, sessionId, path, () => setSide('changes'))
        : undefined,
      showPreview: isThere('preview') ? () => setSide('preview') : undefined,
      openSubagent: isThere('subagent') ? (id: string) => open('subagent', id) : undefined,
      closePreview() {
        // It doesn't open by itself again.
        previewStore.setClosed(sessionId, true);
        hide();
      },
      toggle: (side: DrawerSide) =>
        isThere(sideCodeType(side)) ? () => toggleSide(side) : undefined,
    };
  }, [types, isStandalone, sessionId, bus, setSide, toggleSide, open, hide]);
  const sideChat = useSideChatSide({ sessionId, isPane, menuButton, drawer });
  return useMemo(
    () => ({ drawer, focusFile, sideChat, ...actions }),
    [drawer, focusFile, sideChat, actions],
  );
}
