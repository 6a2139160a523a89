import { stat } from 'node:fs/promises';
import type { TextPair } from '@qd/core/text.ts';
import type { System } from '@qd/shell/system.ts';
import type { DialogParent } from '../window/dialogs.ts';
import { isEditableText } from '../files/editableText.ts';
import type { Grants } from '../files/grants.ts';
import { mainCommon, tr } from '../i18n.ts';
import { openInEditor } from '../files/openInEditor.ts';
import { isSafeExternalUrl } from '../ipc/validate.ts';
import { requireWindow } from '../window/window.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface ShellHandlerOptions {
  system: Pick<System, 'openExternal' | 'openFile' | 'showFile'>;
  grants: Grants;
  dialogParent: DialogParent;
  platform?: NodeJS.Platform;
}

const texts = {
  unsafeLink: {
    zh: '只能打开 http(s) 和 mailto 链接',
    en: 'Only http(s) and mailto links can be opened.',
  },
  notText: {
    zh: '只能用编辑器打开文本或代码文件',
    en: 'Only text or code files can be opened in an editor.',
  },
} satisfies Record<string, TextPair>;

/** What opens outside the interface: links, files and native dialogs. */
export function shellHandlers(options: ShellHandlerOptions): HandlersOf<'shell' | 'dialog'> {
  const { system, grants, dialogParent, platform = process.platform } = options;

  async function grantedPath(file: string): Promise<string> {
    const real = await grants.granted(file);
    if (real === null) throw new Error(tr(mainCommon.notInGrantedFolder));
    return real;
  }

  return {
    async 'shell:openExternal'({ url }) {
      if (!isSafeExternalUrl(url)) throw new Error(tr(texts.unsafeLink));
      await system.openExternal(url);
    },
    'shell:revealInFinder': async ({ path }) => system.showFile(await grantedPath(path)),
    async 'shell:openInEditor'({ path }) {
      const file = await grantedPath(path);
      const isFile = (await stat(file)).isFile();
      if (!isFile || !isEditableText(file)) throw new Error(tr(texts.notText));
      await openInEditor(file, system, platform);
    },
    async 'dialog:pickFolder'() {
      const window = requireWindow(await dialogParent());
      const folder = await window.pickFolder();
      if (folder !== null) await grants.grant(folder);
      return folder;
    },
    async 'dialog:confirm'({ message }) {
      const window = requireWindow(await dialogParent());
      const buttons = [tr(mainCommon.ok), tr(mainCommon.cancel)];
      const question = { kind: 'question', message, buttons } as const;
      return (await window.ask({ ...question, defaultButton: 1, cancelButton: 1 })) === 0;
    },
  };
}
