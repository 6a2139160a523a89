// What opens beside the list of chats.

export { OrganizeButton } from './OrganizeButton.tsx';
export { SessionHoverCards } from './SessionHoverCards.tsx';
