// The timers of one chat, which write to it by themselves.

export { SessionTimersEntry } from './SessionTimersEntry.tsx';
