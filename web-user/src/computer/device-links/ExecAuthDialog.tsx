import { formatPair, type TextPair } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { AnyText, Button, Dialog, harnessDisplayName, Icon } from '#kit/ui/index.ts';
import { FolderAccessDialog } from './folder/FolderAccessDialog.tsx';
import { prepareNeed, type PrepareResult } from './prepareLink.ts';
import './deviceLinks.css';

const texts = {
  who: {
    zh: '「{title}」的 {harness} 在云端运行，命令和文件读写要在这台电脑上执行。',
    en: '{harness} for “{title}” runs in the cloud; its commands and file reads and writes run on this computer.',
  },
  noFolder: { zh: '这台电脑上没有这个项目', en: 'This project isn’t on this computer' },
  noFolderDesc: {
    zh: '{who}这个项目在这台电脑上还没有文件夹，暂时不能在这里执行。',
    en: '{who} This project has no folder on this computer yet, so it can’t run here.',
  },
  gotIt: { zh: '知道了', en: 'Got it' },
  enable: { zh: '允许在这台电脑上执行？', en: 'Allow execution on this computer?' },
  enableDesc: {
    zh: '{who}这台电脑还没有允许执行。',
    en: '{who} Execution isn’t allowed on this computer yet.',
  },
  outside: {
    zh: '项目不在这台电脑的指定目录里',
    en: 'The project is outside the selected folders',
  },
  outsideDesc: {
    zh: '{who}这台电脑只允许在「指定目录」里执行，项目的文件夹不在其中。',
    en: '{who} This computer allows that only in its selected folders, and the project’s folder isn’t one of them.',
  },
  outsideNote: {
    zh: '在「机器与授权」里把项目的文件夹加进「指定目录」，或者改变访问范围。',
    en: 'Add the project’s folder to the selected folders in Machines & access, or change the access scope.',
  },
  chatFolder: { zh: '这个对话的目录', en: 'This chat’s folder' },
  projectFolder: { zh: '项目文件夹', en: 'Project folder' },
  note: {
    zh: '在「机器与授权」里打开「允许执行」，并设置访问范围和敏感位置。命令以你的账户权限运行，可能访问授权范围以外的文件。',
    en: 'Turn on Allow execution in Machines & access, and set the access scope and sensitive locations. Commands run with your account’s permissions and may reach files outside the allowed scope.',
  },
  claudeMd: {
    zh: '你的 ~/.claude/CLAUDE.md 也会发给 Agent。',
    en: ' Your ~/.claude/CLAUDE.md is also sent to the Agent.',
  },
  openMachines: { zh: '打开机器与授权', en: 'Open Machines & access' },
} satisfies Record<string, TextPair>;

const MAX_ROOTS = 5;

export interface ExecAuthDialogProps {
  title: string;
  harness: string;
  projectName: string;
  prepared: PrepareResult;
  onOpenMachines?: () => void;
  /** Lets the user pick the project's folder. Gives what is needed then. */
  onLinkFolder?: (prepared: PrepareResult) => Promise<PrepareResult | undefined>;
  onClose: () => void;
}

/** What a session needs from the user before its tools can work on this computer. */
export function ExecAuthDialog(props: ExecAuthDialogProps) {
  const { title, harness, projectName, onOpenMachines, onLinkFolder, onClose } = props;
  const t = useT();
  const note = useRef<HTMLParagraphElement>(null);
  const [prepared, setPrepared] = useState(props.prepared);
  const who = formatPair(texts.who, { title, harness: harnessDisplayName(harness) });
  const describe = (text: TextPair) => t(formatPair(text, { who }));

  if (prepareNeed(prepared) === 'enable') {
    const { isOutsideScope } = prepared;
    return (
      <Dialog
        title={t(isOutsideScope ? texts.outside : texts.enable)}
        desc={describe(isOutsideScope ? texts.outsideDesc : texts.enableDesc)}
        className="dl-dialog"
        width={520}
        closable
        // It may open by itself while the user types.
        initialFocus={note}
        onClose={onClose}
        footer={
          <>
            <span className="sp" />
            {onOpenMachines ? (
              <>
                <Button onClick={onClose}>{t(commonWords.cancel)}</Button>
                <Button variant="primary" onClick={onOpenMachines}>
                  {t(texts.openMachines)}
                </Button>
              </>
            ) : (
              <Button variant="primary" onClick={onClose}>
                {t(texts.gotIt)}
              </Button>
            )}
          </>
        }
      >
        {prepared.roots.length > 0 && (
          <div className="dl-roots">
            <Icon name="folder" />
            <div>
              <small>{t(prepared.standalone ? texts.chatFolder : texts.projectFolder)}</small>
              {prepared.roots.slice(0, MAX_ROOTS).map((root) => (
                <code key={root} className="mono">
                  <bdi>
                    <AnyText>{root}</AnyText>
                  </bdi>
                </code>
              ))}
            </div>
          </div>
        )}
        <p ref={note} className="dl-note" tabIndex={-1}>
          <Icon name="info" size={14} />
          <span>
            {t(isOutsideScope ? texts.outsideNote : texts.note)}
            {prepared.sendsClaudeMd && t(texts.claudeMd)}
          </span>
        </p>
      </Dialog>
    );
  }

  if (onLinkFolder) {
    return (
      <FolderAccessDialog
        projectName={projectName}
        onAllow={async () => {
          const now = await onLinkFolder(prepared);
          if (now && prepareNeed(now) === 'none') onClose();
          else if (now) setPrepared(now);
        }}
        onRefuse={onClose}
      />
    );
  }
  return (
    <Dialog
      title={t(texts.noFolder)}
      desc={describe(texts.noFolderDesc)}
      width={520}
      closable
      onClose={onClose}
      footer={
        <>
          <span className="sp" />
          <Button variant="primary" onClick={onClose}>
            {t(texts.gotIt)}
          </Button>
        </>
      }
    />
  );
}
