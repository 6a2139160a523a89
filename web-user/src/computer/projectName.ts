import type { TextPair } from '@qd/core/text.ts';
import type { AppServices } from '#app/appServices.ts';
import { translate } from '#kit/text/language.ts';

export const thisProjectText: TextPair = { zh: '这个项目', en: 'This project' };

/** What to call the project, also when it can't be asked for: as its folder, where that is known. */
export async function loadProjectName(
  { call }: AppServices['api'],
  projectId: string | null,
  folderName?: string,
): Promise<string> {
  const unnamed = folderName || translate(thisProjectText);
  if (!projectId) return unnamed;
  try {
    const { name } = await call('project.GetProject', { project_id: projectId });
    return name?.trim() || unnamed;
  } catch {
    return unnamed;
  }
}
