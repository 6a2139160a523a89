// Ways through a long chat: to each of its turns, and back to its end.

export { ChatMapHost, type ChatMapHostProps } from './ChatMapHost.tsx';
export { JumpDock, type JumpDockProps } from './JumpDock.tsx';
