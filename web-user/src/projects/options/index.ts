// The settings of one project.

export { ProjectSettingsForm } from './ProjectSettingsForm.tsx';
