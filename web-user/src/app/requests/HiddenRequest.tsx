import { useT } from '#kit/text/useT.ts';
import { Icon, useAnnouncement } from '#kit/ui/index.ts';
import { requestTexts as texts } from './requestTexts.ts';
import './requests.css';

/** Says that the agent waits for the user where what it asks is out of view, and leads there. */
export function HiddenRequest({ onShow }: { onShow: () => void }) {
  const t = useT();
  useAnnouncement(t(texts.needsInput));
  return (
    <button type="button" className="ask-away" onClick={onShow}>
      <Icon name="question" />
      {t(texts.needsInput)}
      <Icon name="chev-right" size={12} />
    </button>
  );
}
