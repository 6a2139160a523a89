// Ways through a long chat: to each of its turns, and back to its end.

export { ChatMapHost } from './ChatMapHost.tsx';
export { JumpDock } from './JumpDock.tsx';
