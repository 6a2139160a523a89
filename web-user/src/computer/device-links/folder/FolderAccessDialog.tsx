/*
 * Asks for consent and then hands over to the caller, which opens the folder picker through
 * `onAllow`. The dialog keeps only its busy flag and the last failure. It never closes itself: a
 * refusal goes out through `onRefuse`, and after a success the caller removes it.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Dialog, DialogActions, Icon } from '#kit/ui/index.ts';
import { folderGrantErrorText } from './folderGrantErrorText.ts';
import '../deviceLinks.css';

const texts = {
  title: { zh: '允许访问「{name}」？', en: 'Allow access to “{name}”?' },
  next: {
    zh: '接下来选择「{name}」在这台电脑上的文件夹',
    en: 'Next, choose the folder for “{name}” on this computer',
  },
  detail: {
    zh: 'Agent 会在这个文件夹里读写文件、运行命令。之后在这个项目里运行不再询问。',
    en: 'Agents will read and write files and run commands in this folder. You won’t be asked again for this project.',
  },
  refuse: { zh: '不允许', en: 'Don’t allow' },
  allow: { zh: '允许', en: 'Allow' },
} satisfies Record<string, TextPair>;

export interface FolderAccessDialogProps {
  projectName: string;
  /** Lets the user pick the folder. Whoever draws the dialog takes it away once that has succeeded. */
  onAllow: () => Promise<unknown>;
  onRefuse: () => void;
}

/** Asks for a project's folder on this computer. The system's own picker follows. */
export function FolderAccessDialog({
  projectName: name,
  onAllow,
  onRefuse,
}: FolderAccessDialogProps) {
  const t = useT();
  // Focus starts on this paragraph and not on a button, so a key the user is just typing can't
  // answer the question.
  const what = useRef<HTMLParagraphElement>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<unknown>();

  async function allow(): Promise<void> {
    setIsBusy(true);
    setError(undefined);
    try {
      await onAllow();
    } catch (failure) {
      // The raw failure is kept and turned into text while rendering, so the banner follows the
      // current language.
      setError(failure);
    }
    // Needed after a success as well: `onAllow` also resolves when the user left the picker
    // without a folder, and the dialog must then be usable again.
    setIsBusy(false);
  }

  return (
    <Dialog
      title={t(texts.title, { name })}
      className="dl-dialog"
      width={520}
      // It may open by itself while the user types.
      initialFocus={what}
      onClose={() => {
        // While the picker is open, closing is ignored, so a refusal can't overtake a grant that
        // is still under way.
        if (!isBusy) onRefuse();
      }}
      footer={
        <DialogActions isBusy={isBusy} cancelText={t(texts.refuse)} onCancel={onRefuse}>
          <Button variant="primary" busy={isBusy} onClick={allow}>
            {t(texts.allow)}
          </Button>
        </DialogActions>
      }
    >
      <p ref={what} className="dl-line" tabIndex={-1}>
        <Icon name="folder" />
        {t(texts.next, { name })}
      </p>
      <p>{t(texts.detail)}</p>
      {error !== undefined && <Banner tone="danger">{t(folderGrantErrorText(error))}</Banner>}
    </Dialog>
  );
}
