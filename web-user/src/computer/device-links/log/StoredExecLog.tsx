/*
 * Shows the records that the service holds for a machine, with buttons that have no actions.
 * `useExecRecords` supplies rows, process count and error, and `ExecLogView` draws them.
 */
import type { TextPair } from '@qd/core/text.ts';
import { placeTexts } from '../../machines/placeTexts.ts';
import { linkStateText } from '../linkTexts.ts';
import { ExecLogView, type ExecLogFacts } from './ExecLogView.tsx';
import { LogButtons } from './LogButtons.tsx';
import { useExecRecords } from './useExecRecords.ts';

const ELSEWHERE: TextPair = {
  zh: '连接控制请在这台设备的客户端操作。',
  en: 'Manage the connection from the app on that device.',
};

/** What the service keeps of a machine that isn't this computer. To be read only. */
export function StoredExecLog(props: ExecLogFacts & { workspaceId?: string }) {
  const { machine, policy, sessionId, workspaceId, onClose } = props;
  // The rows are reversed further down because the view wants the oldest first; `toReversed` makes
  // a copy, so the hook's own list keeps its order. Unset rows stay unset and show as loading.
  const { rows, processes, error } = useExecRecords({
    workspaceId,
    machineId: machine.machine_id,
    sessionId,
  });
  // There is no link state to read here, so an online machine is simply shown as connected.
  const isOnline = machine.status === 'online';
  return (
    <ExecLogView
      machine={machine}
      state={isOnline ? linkStateText('connected', null) : placeTexts.deviceOffline}
      scope={policy?.exec_scope}
      note={ELSEWHERE}
      errors={[error]}
      processes={processes}
      requests={rows?.toReversed()}
      footer={<LogButtons />}
      onClose={onClose}
    />
  );
}
