// Arranges chats and projects by dragging, and projects also by their menu.

export { projectMoves } from './projectOrder.ts';
export { useSidebarDragDrop } from './useSidebarDragDrop.ts';
