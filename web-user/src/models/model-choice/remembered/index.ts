// Which models the user chose before, for whoever offers them again.

export { createModelPrefsStore, type ModelPrefs, type ModelPrefsStore } from './modelPrefs.ts';
export {
  choiceFromDefault,
  DEFAULT_NEW_TASK_CHOICE,
  loadLastNewTaskChoice,
  loadNewTaskModelChoice,
  parseSourcePick,
  readLastChoiceRecord,
  saveLastNewTaskChoice,
  saveNewTaskModelChoice,
} from './newTaskChoice.ts';
