// A project's files as an archive.

export { ProjectExportSection } from './ProjectExportSection.tsx';
