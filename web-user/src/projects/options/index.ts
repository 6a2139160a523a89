// The settings of one project.

export { ProjectSettingsForm, type ProjectSettingsFormProps } from './ProjectSettingsForm.tsx';
