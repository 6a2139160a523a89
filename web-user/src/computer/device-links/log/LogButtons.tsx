import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, disabledClickProps } from '#kit/ui/index.ts';

export const logButtonTexts = {
  stop: { zh: '停止进程', en: 'Stop processes' },
  reconnect: { zh: '立即重连', en: 'Reconnect' },
} satisfies Record<string, TextPair>;

export interface LogButtonsProps {
  /** An action that is missing can't be taken now. */
  onStop?: () => void;
  onDisconnect?: () => void;
  onReconnect?: () => void;
  /** Why there is nothing to reconnect. */
  reconnectTip?: TextPair;
  isConnected?: boolean;
  isBusy?: boolean;
}

/** Below an execution log. Without actions, as for other devices, they only show what there is. */
export function LogButtons(props: LogButtonsProps) {
  const { onStop, onDisconnect, onReconnect, reconnectTip, isConnected, isBusy = false } = props;
  const t = useT();
  return (
    <>
      <Button variant="ghost" disabled={isBusy || !onStop} onClick={onStop}>
        {t(logButtonTexts.stop)}
      </Button>
      <span className="sp" />
      <Button disabled={isBusy || !onDisconnect} onClick={onDisconnect}>
        {t(commonWords.disconnect)}
      </Button>
      <Button
        variant={isConnected || !onReconnect ? 'secondary' : 'primary'}
        busy={isBusy}
        data-tip={reconnectTip && t(reconnectTip)}
        {...disabledClickProps(!onReconnect, () => onReconnect?.())}
      >
        {t(logButtonTexts.reconnect)}
      </Button>
    </>
  );
}
