// Sessions of other tools, and packages of chats, on their way into the service.

export { localImportFeature } from './localImportFeature.tsx';
export { notifyImported } from './notifyImported.ts';
