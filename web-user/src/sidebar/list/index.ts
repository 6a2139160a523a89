// The sidebar itself, and what reaches into it from elsewhere.

export { foldStoreFor, type FoldStore } from './foldStore.ts';
export type { RowMenuRequest } from './listContext.ts';
export { SidebarBody, type SearchOpener, type SidebarBodyProps } from './SidebarBody.tsx';
