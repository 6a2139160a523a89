/*
 * Connects a cloud project to a folder of this computer: it looks up the project, asks the user
 * for a folder under that project's name, grants the folder and then tells the helper. Each step
 * waits for the one before, so a failed lookup opens no dialog and a refused folder is not
 * granted. The whole run holds one picker slot, so a second call in the meantime fails instead of
 * queuing.
 */
import { isRecord } from '@qd/core/json.ts';
import type { TextPair } from '@qd/core/text.ts';
import { displayText } from '../helper/display.ts';
import { mainCommon, tr } from '../i18n.ts';
import { getProject } from '../site/kelvaneApi.ts';
import type { AuthorizeFolder, HelperUserDeps } from '../localServices.ts';
import { onePicker, pickProjectFolder } from './projectFolder.ts';

const texts = {
  title: { zh: '允许访问「{name}」', en: 'Allow access to “{name}”' },
  message: {
    zh: '选择项目「{name}」在这台电脑上的文件夹。文件夹会和云端项目同步，智能体会在里面读写文件、运行命令。',
    en: 'Choose the folder for project “{name}” on this computer. It will sync with the cloud project, and the agent will read and write files and run commands in it.',
  },
  action: { zh: '允许访问', en: 'Allow access' },
  incomplete: { zh: '授权结果不完整', en: 'The authorization result is incomplete.' },
} satisfies Record<string, TextPair>;

/** Lets the user choose the folder in which a project of the cloud also lives here. */
export function createFolderAuthorizer(deps: HelperUserDeps): AuthorizeFolder {
  const { kelvaneGet, grants, helperRequest } = deps;
  const withPicker = onePicker();

  return ({ projectId, origin }) =>
    withPicker(async () => {
      const project = await getProject(kelvaneGet, projectId);
      // The name comes from the service and is shown in a consent question, so it is prepared for
      // display first.
      const name = displayText(project.name, tr(mainCommon.untitledProject), 40);
      const path = await pickProjectFolder(deps, {
        title: tr(texts.title, { name }),
        message: tr(texts.message, { name }),
        buttonLabel: tr(texts.action),
      });
      // A cancelled dialog ends here, before anything is granted or sent.
      if (path === null) return null;
      await grants.grant(path);

      const request = { project_id: projectId, path, ...(origin && { origin }) };
      const answer = await helperRequest('sync.authorize_folder', request);
      const folder = isRecord(answer) ? answer.folder : undefined;
      // The answer has no checked type, so one without a `folder` object becomes an error instead
      // of reaching the caller.
      if (!isRecord(folder)) throw new Error(`HELPER_ERROR: ${tr(texts.incomplete)}`);
      return folder;
    });
}
