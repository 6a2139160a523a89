// The right drawer of a session's page, and what its tabs know of the session.

export {
  SessionDrawerContextProvider,
  useSessionDrawerContext,
  type AskAgent,
  type ComputerOpenSignal,
  type DrawerSubagents,
  type FocusFile,
  type SessionDrawerContext,
} from './context.ts';
