import { readFile } from 'node:fs/promises';
import { writeStateFile } from '../stateFile.ts';

/** Remembers under which key the local execution program was last registered as a device. */
export function helperRegistration(file: string) {
  return {
    load: async (): Promise<string | undefined> => {
      const text = await readFile(file, 'utf8').catch(() => '');
      return text.trim() || undefined;
    },
    save: (key: string): Promise<void> => writeStateFile(file, `${key}\n`),
  };
}
