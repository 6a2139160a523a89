import type { KeyboardEvent, RefObject } from 'react';
import { PAGE_MARKS } from '#app/shortcuts/index.ts';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { disabledClickProps, Icon, IconButton } from '#kit/ui/index.ts';
import { AccessRequestBody } from '../cards/AccessRequestBody.tsx';
import { DesktopHelpBody } from '../cards/DesktopHelpBody.tsx';
import { SecretRequestBody } from '../cards/SecretRequestBody.tsx';
import { APPROVAL_CARD_MSG as texts } from '../cardTexts.ts';
import { useHold } from '../useHold.ts';
import { DockAskBody } from './DockAskBody.tsx';
import type { DockItem } from './dockItem.ts';

export interface OpenRequestProps {
  sessionId: string;
  item: DockItem;
  name: string;
  box: RefObject<HTMLElement | null>;
  titleRef: RefObject<HTMLElement | null>;
  onTurn: (index: number) => void;
  onMinimize: () => void;
}

const SUBMIT = `[${PAGE_MARKS.requestSubmit}]:not([aria-disabled="true"])`;

/** The request in front, below a head that leads to the others. */
export function OpenRequest(props: OpenRequestProps) {
  const { sessionId, item, name, box, titleRef, onTurn, onMinimize } = props;
  const t = useT();
  const hold = useHold(item.changes);
  const { shown, index, requests } = item;
  const { kind } = shown;

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const { key, ctrlKey, metaKey, repeat, target, nativeEvent } = event;
    if (event.defaultPrevented || isComposing(nativeEvent)) return;
    if (key === 'Escape') {
      event.preventDefault();
      if (!repeat) onMinimize();
    } else if (key === 'Enter' && (ctrlKey || metaKey)) {
      event.preventDefault();
      if (!repeat) event.currentTarget.querySelector<HTMLElement>(SUBMIT)?.click();
    } else if (repeat && (target as Element).matches('button')) {
      // A button pressed by a key that is still down would be pressed on and on.
      event.preventDefault();
    }
  }

  const id = shown.approval_id;
  const body = { sessionId, approval: shown, hold };
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- keys for all controls inside
    <div className="ask" onKeyDown={onKeyDown}>
      <header className="ask-hd">
        <Icon
          name={
            kind === 'secret_request' ? 'key' : kind === 'sensitive_path' ? 'shield' : 'question'
          }
        />
        <span ref={titleRef} tabIndex={-1} className="cut">
          {name}
        </span>
        {requests.length > 1 && (
          <span className="ask-pg">
            <IconButton
              icon="chev-left"
              label={t(texts.prevItem)}
              {...disabledClickProps(index === 0, () => onTurn(index - 1))}
            />
            {index + 1} / {requests.length}
            <IconButton
              icon="chev-right"
              label={t(texts.nextItem)}
              {...disabledClickProps(index === requests.length - 1, () => onTurn(index + 1))}
            />
          </span>
        )}
        <IconButton icon="close" label={t(texts.later)} onClick={onMinimize} />
      </header>
      {kind === 'sensitive_path' ? (
        <AccessRequestBody key={id} {...body} />
      ) : kind === 'secret_request' ? (
        <SecretRequestBody key={id} {...body} />
      ) : kind === 'desktop_help' ? (
        <DesktopHelpBody key={id} {...body} />
      ) : (
        <DockAskBody key={id} {...body} box={box} />
      )}
    </div>
  );
}
