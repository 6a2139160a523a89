import { deviceUnavailableReason } from '#app/services/deviceUnavailable.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon, Status } from '#kit/ui/index.ts';
import { filesTexts as texts } from './filesTexts.ts';

/** In place of everything: nothing can be read, often since the files' own device is away. */
export function Unreadable({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const t = useT();
  const device = deviceUnavailableReason(error);
  return (
    <Status as="div" className="empty">
      <Icon name="folder" size={22} />
      <b>{device?.title ?? t(texts.readFileFailed)}</b>
      <span>{device?.hint ?? uiErrorText(error)}</span>
      <Button onClick={onRetry}>{t(commonWords.retry)}</Button>
    </Status>
  );
}
