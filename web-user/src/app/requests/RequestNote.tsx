import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { pageMark } from '../shortcuts/index.ts';
import { requestTexts as texts } from './requestTexts.ts';
import './requests.css';

export interface RequestNoteProps {
  title: string;
  onRespond: () => void;
}

/** Stands in a timeline, among its notes, for a request that the dock shows, and leads there. */
export function RequestNote({ title, onRespond }: RequestNoteProps) {
  const t = useT();
  return (
    <div className="note" role="note" aria-label={title} {...pageMark('requestNote')}>
      <Icon name="info" size={13} />
      <span>{title}</span>
      <button type="button" className="ask-lnk" onClick={onRespond}>
        {t(texts.respond)}
      </button>
    </div>
  );
}
