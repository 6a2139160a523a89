// Arranges chats and projects by dragging.

export { useSidebarDragDrop } from './useSidebarDragDrop.ts';
