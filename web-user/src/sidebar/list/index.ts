// The sidebar itself, and what reaches into it from elsewhere.

export { SidebarBody, type SearchOpener, type SidebarBodyProps } from './SidebarBody.tsx';
