// The library: what extends the agents of a workspace, and what each machine has of it.

export { LibraryPane } from './LibraryPane.tsx';
