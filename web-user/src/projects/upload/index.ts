// Makes a project of a folder on this computer.

export { UploadProject } from './view/UploadProject.tsx';
