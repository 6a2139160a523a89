import type { TextPair } from '@qd/core/text.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, ConsentButton, Dialog, DialogActions, DialogPoints } from '#kit/ui/index.ts';
import './vmAdminRisks.css';

const texts = {
  title: { zh: '开启云主机管理员权限', en: 'Turn on admin access on cloud server' },
  turnOn: { zh: '我已了解，开启', en: 'Got it — turn on' },
} satisfies Record<string, TextPair>;

const RISKS: readonly TextPair[] = [
  {
    zh: '开启后 Agent 在云主机上拥有管理员权限，云主机里保存的凭据可以被读取。',
    en: 'The agent gets admin access on the cloud server and can read credentials stored there.',
  },
  {
    zh: '审批和分支限制只是建议，不再强制。',
    en: 'Approvals and branch limits become advisory, not enforced.',
  },
  {
    zh: '关闭不会撤销已经做过的改动；如需彻底恢复，请重建云主机。',
    en: 'Turning it off doesn’t undo changes already made. To fully reset, rebuild the cloud server.',
  },
  {
    zh: '目前没有自动修复，误改系统文件可能需要重建云主机。',
    en: 'There’s no automatic repair yet. Breaking system files may mean rebuilding the cloud server.',
  },
];

/** For `confirmText`, where a task waits for the answer. */
export const VM_ADMIN_START_TEXT: TextPair = {
  zh: '我已了解，开始任务',
  en: 'Got it — start the task',
};

export interface VmAdminRiskDialogProps {
  onCancel: () => void;
  onConfirm: () => void;
  confirmText?: TextPair;
  busy?: boolean;
  /** Why it couldn't be confirmed. */
  error?: string;
}

/** Tells what it means that agents administer the cloud server, before they do. */
export function VmAdminRiskDialog({
  onCancel,
  onConfirm,
  confirmText = texts.turnOn,
  busy = false,
  error,
}: VmAdminRiskDialogProps) {
  const t = useT();
  return (
    <Dialog
      title={t(texts.title)}
      onClose={busy ? stay : onCancel}
      footer={
        <DialogActions isBusy={busy} onCancel={onCancel}>
          <ConsentButton busy={busy} onClick={onConfirm}>
            {t(confirmText)}
          </ConsentButton>
        </DialogActions>
      }
    >
      <RiskPoints />
      {error && <Banner tone="danger">{error}</Banner>}
    </Dialog>
  );
}

/** The same within another question. */
export function VmAdminRisks() {
  const t = useT();
  return (
    <section className="vm-risks">
      <h3>{t(texts.title)}</h3>
      <RiskPoints />
    </section>
  );
}

function RiskPoints() {
  const t = useT();
  return <DialogPoints points={RISKS.map((risk) => ({ icon: 'warnline', text: t(risk) }))} />;
}

function stay(): void {}
