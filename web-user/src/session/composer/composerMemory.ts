/** What stands in a composer at the moment. It is changed in place, so that typing draws nothing else. */
export interface ComposerMemory {
  text: string;
  files: readonly File[];
}
