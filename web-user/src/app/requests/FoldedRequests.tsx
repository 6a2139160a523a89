import type { TextPair } from '@qd/core/text.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { requestTexts as texts } from './requestTexts.ts';
import './requests.css';

export interface FoldedRequestsProps {
  count: number;
  label?: TextPair;
  onOpen: () => void;
}

/** One line in place of requests that the user has put off. */
export function FoldedRequests({ count, label = texts.needsInput, onOpen }: FoldedRequestsProps) {
  const t = useT();
  return (
    <button type="button" className="ask-fold" aria-expanded={false} onClick={onOpen}>
      <Icon name="question" />
      {t(label)}
      <small>{t(texts.pendingCount, { n: count })}</small>
      <Icon name="chev-down" />
    </button>
  );
}
