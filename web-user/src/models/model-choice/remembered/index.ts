// Which models the user chose before, for whoever offers them again.

export { createModelPrefsStore, type ModelPrefsStore } from './modelPrefs.ts';
export {
  choiceFromDefault,
  loadLastNewTaskChoice,
  loadNewTaskModelChoice,
  parseSourcePick,
  saveLastNewTaskChoice,
  saveNewTaskModelChoice,
} from './newTaskChoice.ts';
