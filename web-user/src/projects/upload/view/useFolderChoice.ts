import { useRef, useState } from 'react';
import { translate } from '#kit/text/language.ts';
import { errorMessage, type PushToast } from '#kit/ui/index.ts';
import { readChosenFolder, readDroppedFolder, type ChosenFolder } from '../readFolder.ts';
import {
  filterUploadFiles,
  weighUpload,
  type UploadSelection,
  type UploadWeight,
} from '../uploadSelection.ts';
import { viewTexts as texts } from './viewTexts.ts';

export interface FolderChoice extends UploadSelection {
  /** Empty when the browser doesn't tell. */
  name: string;
  /** Undefined until the disk has told the sizes. */
  weight?: UploadWeight;
}

/** The folder that the user chooses or drops, with what of it would be uploaded. */
export function useFolderChoice(toast: PushToast) {
  const [choice, setChoice] = useState<FolderChoice>();
  const [isReading, setReading] = useState(false);
  /** The reads that may still bring the folder to show, the oldest first. */
  const reads = useRef(new Set<object>());

  async function take(read: Promise<ChosenFolder | undefined>): Promise<void> {
    const own = {};
    const isWanted = () => reads.current.has(own);
    reads.current.add(own);
    setReading(true);
    try {
      const folder = await read;
      if (!folder) toast(translate(texts.dropAFolder), { error: true });
      else if (folder.files.length > 0 && isWanted()) {
        // Only a folder takes the place of an earlier one.
        for (const earlier of reads.current) {
          if (earlier === own) break;
          reads.current.delete(earlier);
        }
        await show(folder, isWanted);
      }
    } catch (error) {
      toast(translate(texts.readFolderFailed, { error: errorMessage(error) }), { error: true });
    }
    reads.current.delete(own);
    setReading(reads.current.size > 0);
  }

  async function show({ name, files }: ChosenFolder, isWanted: () => boolean): Promise<void> {
    const gitignore = files.find(({ path }) => path === '.gitignore');
    const selection = await filterUploadFiles(files, await gitignore?.file.text());
    const found = { ...selection, name };
    if (isWanted()) setChoice(found);
    const weight = await weighUpload(selection.included);
    if (isWanted()) setChoice({ ...found, weight });
  }

  function chooseFrom(input: HTMLInputElement): void {
    // Emptied afterwards, so that the same folder can be chosen again. The list goes with it.
    const read = readChosenFolder(input.files ?? []).finally(() => {
      input.value = '';
    });
    void take(read);
  }

  const drop = (items: DataTransferItemList) => void take(readDroppedFolder(items));

  return { choice, isReading, chooseFrom, drop };
}
