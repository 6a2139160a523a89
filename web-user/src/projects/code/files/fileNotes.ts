import { projectCodeTexts as texts } from '../projectCodeTexts.ts';

/** What a file's body says of a file that isn't shown whole. */
export const fileNotes = { cut: texts.truncatedFile, binary: texts.binary };
