// The cloud server's desktop where users see it: beside a chat, on its page, and in full view.

export { DesktopCard, type DesktopCardProps } from './DesktopCard.tsx';
export { useGeoLatency } from './useGeoLatency.ts';
