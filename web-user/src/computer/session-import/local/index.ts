// Sessions that other tools have left on this computer, and how one gets into the service.

export { importSession, localImportIO, type LocalImportIO } from './importSession.ts';
export { fillClaudeCwd, filterImportables, importTitle, isImportable } from './localSessions.ts';
export { localTexts } from './localTexts.ts';
export { lookupImported } from './lookupImported.ts';
export { matchLocalProjects } from './matchLocalProjects.ts';
export { groupByFolder } from './sessionFolders.ts';
