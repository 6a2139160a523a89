/*
 * Renders the dialog that tells how the setup or the restoration of the workspace's cloud server
 * goes. The host reads the open flag from the workspace and mounts the sheet only while it is set,
 * so the sheet's reload timer ends with the dialog. The sheet itself keeps no state: its texts
 * follow from provisionState on each render.
 */
import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, Icon, useInterval } from '#kit/ui/index.ts';
import { isChanging, useWorkspace } from '#app/workspace/index.ts';
import { provisionState } from './provisionState.ts';

const provisionTexts = {
  settingUp: { zh: '正在开通你的云主机', en: 'Setting up your cloud server' },
  settingUpText: {
    zh: '通常需要几分钟，就绪后会自动继续刚才的操作。',
    en: 'This usually takes a few minutes. We’ll pick up where you left off once it’s ready.',
  },
  restoring: { zh: '正在恢复云主机', en: 'Restoring your cloud server' },
  restoringText: {
    zh: '项目文件与会话历史都保留着，恢复后自动回到之前的状态。',
    en: 'Project files and session history are kept. Everything returns to where it was once restored.',
  },
  failedTitle: { zh: '云主机开通失败', en: 'Cloud server setup failed' },
  failedText: {
    zh: '开通失败{reason}。工作空间与出口 IP 已保留，平台会自动重试；多次失败请联系客服。',
    en: 'Setup failed{reason}. Your workspace and egress IP are kept, and we’ll retry automatically. Contact support if it keeps failing.',
  },
  reasonSep: { zh: '：', en: ': ' },
} satisfies Record<string, TextPair>;

const WIDTH_PX = 480;
/**
 * The test of the sheet advances its clock by this same 5000 ms and expects one reload.
 */
const RELOAD_MS = 5000;

/** Shows how far the cloud server is, while an action waits for it. */
export function ProvisionSheetHost() {
  const { sheet, closeSheet } = useWorkspace().provision;
  return sheet && <ProvisionSheet onClose={closeSheet} />;
}

function ProvisionSheet({ onClose }: { onClose: () => void }) {
  const t = useT();
  const { env, reloadEnv } = useWorkspace();
  const { ready, failed, restoring } = provisionState(env);
  // While the service is at work on the server, the workspace looks by itself, and more often.
  useInterval(reloadEnv, RELOAD_MS, !ready && !isChanging(env));

  // Fills {reason} in the failure text. "No capacity" becomes ": No capacity", and the line reads
  // "Setup failed: No capacity. Your workspace…". Without a reason it is empty, and the full stop
  // follows "failed" directly.
  const reason = env?.failure_reason ? t(provisionTexts.reasonSep) + env.failure_reason : '';
  // Failure goes first, then restoration. What is neither gets the setup texts, and that includes
  // a workspace that has no environment yet.
  const [title, desc] = failed
    ? [t(provisionTexts.failedTitle), t(provisionTexts.failedText, { reason })]
    : restoring
      ? [t(provisionTexts.restoring), t(provisionTexts.restoringText)]
      : [t(provisionTexts.settingUp), t(provisionTexts.settingUpText)];
  return (
    <Dialog
      title={title}
      desc={desc}
      hero={failed ? <Icon name="warn" /> : 'spin'}
      width={WIDTH_PX}
      closable
      onClose={onClose}
      footer={
        <>
          <span className="sp" />
          <Button onClick={onClose}>{t(commonWords.close)}</Button>
        </>
      }
    />
  );
}
