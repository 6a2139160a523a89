import { lazy } from 'react';

// Every part of the interface in each of its states, for looking at while building. A section is one
// file with a component as its default export, and one line here.

export const SECTIONS = {
  accessRequests: lazy(() => import('./sections/AccessRequests.tsx')),
  controls: lazy(() => import('./sections/Controls.tsx')),
  floating: lazy(() => import('./sections/Floating.tsx')),
  attachments: lazy(() => import('./sections/Attachments.tsx')),
  blocks: lazy(() => import('./sections/Blocks.tsx')),
  changes: lazy(() => import('./sections/Changes.tsx')),
  chatPage: lazy(() => import('./sections/ChatPage.tsx')),
  symbols: lazy(() => import('./sections/Symbols.tsx')),
  answers: lazy(() => import('./sections/Answers.tsx')),
  code: lazy(() => import('./sections/Code.tsx')),
  documents: lazy(() => import('./sections/Documents.tsx')),
  imports: lazy(() => import('./sections/Imports.tsx')),
  frame: lazy(() => import('./sections/Frame.tsx')),
  keySheet: lazy(() => import('./sections/KeySheet.tsx')),
  messages: lazy(() => import('./sections/Messages.tsx')),
  newProjects: lazy(() => import('./sections/NewProjects.tsx')),
  newTask: lazy(() => import('./sections/NewTask.tsx')),
  models: lazy(() => import('./sections/Models.tsx')),
  notes: lazy(() => import('./sections/Notes.tsx')),
  notices: lazy(() => import('./sections/Notices.tsx')),
  queue: lazy(() => import('./sections/Queue.tsx')),
  permissions: lazy(() => import('./sections/Permissions.tsx')),
  projects: lazy(() => import('./sections/Projects.tsx')),
  projectCode: lazy(() => import('./sections/ProjectCode.tsx')),
  previews: lazy(() => import('./sections/Previews.tsx')),
  provision: lazy(() => import('./sections/Provision.tsx')),
  requests: lazy(() => import('./sections/Requests.tsx')),
  results: lazy(() => import('./sections/Results.tsx')),
  settings: lazy(() => import('./sections/Settings.tsx')),
  shortcuts: lazy(() => import('./sections/Shortcuts.tsx')),
  sidebar: lazy(() => import('./sections/Sidebar.tsx')),
  sideChat: lazy(() => import('./sections/SideChat.tsx')),
  sites: lazy(() => import('./sections/Sites.tsx')),
  signIn: lazy(() => import('./sections/SignIn.tsx')),
  steps: lazy(() => import('./sections/Steps.tsx')),
  subagents: lazy(() => import('./sections/Subagents.tsx')),
  taskSummary: lazy(() => import('./sections/TaskSummary.tsx')),
  transcript: lazy(() => import('./sections/Transcript.tsx')),
  uploads: lazy(() => import('./sections/Uploads.tsx')),
  workspace: lazy(() => import('./sections/Workspace.tsx')),
};

export type SectionName = keyof typeof SECTIONS;
