// Finds chats, and projects for them.

export { SessionMovePicker } from './SessionMovePicker.tsx';
export { useSidebarSearch } from './useSidebarSearch.tsx';
