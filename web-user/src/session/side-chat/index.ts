// The chat beside a session's own, for questions that must not disturb the work.

export { SideChatPanel } from './SideChatPanel.tsx';
export { sideChatFeature } from './sideChatFeature.tsx';
