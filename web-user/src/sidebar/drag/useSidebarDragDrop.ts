import { useEffect } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useSidebarSync } from '#app/session-lists/index.ts';
import { useLatest, useToast } from '#kit/ui/index.ts';
import './drag.css';
import { followSidebarDrags, type SidebarDragOptions } from './sidebarDrags.ts';

export interface SidebarDragDropOptions extends Pick<SidebarDragOptions, 'openGroup'> {
  enabled: boolean;
}

/** Lets the user arrange chats and projects by dragging them within `root`. */
export function useSidebarDragDrop(
  root: HTMLElement | null,
  { enabled, openGroup }: SidebarDragDropOptions,
): void {
  const { stores, platform } = useAppServices();
  const sync = useSidebarSync();
  const toast = useToast();
  const latest = useLatest({ stores, sync, toast, openGroup, confirm: platform.confirm });

  useEffect(
    () => (root && enabled ? followSidebarDrags(root, latest) : undefined),
    [root, enabled, latest],
  );
}
