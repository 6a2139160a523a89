// A project's files as an archive.

export { ProjectExportSection, type ProjectExportSectionProps } from './ProjectExportSection.tsx';
