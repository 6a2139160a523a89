import { useRef } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  ConsentButton,
  Dialog,
  DialogActions,
  DialogPoints,
  Icon,
  type IconName,
} from '#kit/ui/index.ts';
import { DocsLink } from './DocsLink.tsx';
import './permissions.css';
import { fullAccessRiskTexts as texts } from './permissionTexts.ts';

const RISKS = [
  { icon: 'folder', title: texts.files, text: texts.filesText },
  { icon: 'terminal', title: texts.commands, text: texts.commandsText },
  { icon: 'globe', title: texts.internet, text: texts.internetText },
] as const satisfies { icon: IconName; title: object; text: object }[];

export interface FullAccessDialogProps {
  onCancel: () => void;
  onConfirm: () => void;
}

/** Asks before an agent may do everything on one of the user's devices. */
export function FullAccessRiskDialog({ onCancel, onConfirm }: FullAccessDialogProps) {
  const t = useT();
  /** The way out has the focus first: Enter alone must not take the risk. */
  const cancel = useRef<HTMLButtonElement>(null);

  return (
    <Dialog
      title={t(texts.title)}
      titleBadge={<Icon name="warnline" className="perm-warn" />}
      desc={t(texts.desc)}
      closable
      onClose={onCancel}
      initialFocus={cancel}
      footer={
        <DialogActions cancelRef={cancel} onCancel={onCancel}>
          <ConsentButton onClick={onConfirm}>
            <Icon name="warnline" size={14} />
            {t(commonWords.confirm)}
          </ConsentButton>
        </DialogActions>
      }
    >
      <DialogPoints
        points={RISKS.map(({ icon, title, text }) => ({ icon, title: t(title), text: t(text) }))}
      />
      <p className="perm-note">
        {t(texts.note)} <DocsLink />
      </p>
    </Dialog>
  );
}
