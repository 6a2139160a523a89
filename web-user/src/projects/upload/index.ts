// Makes a project of a folder on this computer.

export { UploadProject, type UploadProjectProps } from './view/UploadProject.tsx';
