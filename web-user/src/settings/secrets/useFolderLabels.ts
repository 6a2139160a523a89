import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';

type FolderLabels = Readonly<Record<string, string>>;
const NONE: FolderLabels = {};

/** What the folders of projects on this computer are called, by project id. */
export function useFolderLabels(): FolderLabels {
  const { localFolderLabels: load } = useSettingsEnv();
  const { data } = useAsyncData(async () => load?.(), [load]);
  return data ?? NONE;
}
