import type { ReactNode, RefObject } from 'react';
import { useT } from '#kit/text/useT.ts';
import { disabledClickProps, Icon, IconButton, type IconName } from '#kit/ui/index.ts';
import type { FrontRequest } from './frontRequest.ts';
import { requestTexts as texts } from './requestTexts.ts';
import './requests.css';

export interface RequestHeadProps {
  icon: IconName;
  title: ReactNode;
  titleRef: RefObject<HTMLElement | null>;
  item: Pick<FrontRequest<unknown>, 'index' | 'requests'>;
  onTurn: (index: number) => void;
  /** Without it the way out stands somewhere else. */
  onLater?: () => void;
  /** An answer is on its way, and its request stays in front meanwhile. */
  isBusy?: boolean;
}

/** Names the request in front and leads to the others. */
export function RequestHead(props: RequestHeadProps) {
  const { icon, title, titleRef, onTurn, onLater, isBusy = false } = props;
  const { index, requests } = props.item;
  const t = useT();
  return (
    <header className="ask-hd">
      <Icon name={icon} />
      <span ref={titleRef} tabIndex={-1} className="cut">
        {title}
      </span>
      {requests.length > 1 && (
        <span className="ask-pg">
          <IconButton
            icon="chev-left"
            label={t(texts.prevItem)}
            {...disabledClickProps(isBusy || index === 0, () => onTurn(index - 1))}
          />
          {index + 1} / {requests.length}
          <IconButton
            icon="chev-right"
            label={t(texts.nextItem)}
            {...disabledClickProps(isBusy || index === requests.length - 1, () =>
              onTurn(index + 1),
            )}
          />
        </span>
      )}
      {onLater && <IconButton icon="close" label={t(texts.later)} onClick={onLater} />}
    </header>
  );
}
