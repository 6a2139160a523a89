import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Chevron, classNames, disabledClickProps, Icon, Status } from '#kit/ui/index.ts';
import '../deviceLinks.css';

export interface ConnectionNoticeProps {
  /** `busy` turns, `calm` needs nobody. */
  look?: 'wait' | 'busy' | 'calm';
  text: TextPair;
  action?: { label: TextPair; onClick: () => void; isBusy?: boolean };
  meta?: TextPair;
  /** Folded away. */
  detail?: TextPair;
}

/** One card in the timeline. Its states change in place. */
export function ConnectionNotice(props: ConnectionNoticeProps) {
  const { look = 'wait', text, action, meta, detail } = props;
  const t = useT();
  return (
    <Status as="div" className={classNames('dl-conn', look)} tabIndex={-1}>
      <Icon name={look === 'busy' ? 'spin' : 'info'} />
      <div>
        <p>
          <b>{t(text)}</b>{' '}
          {action && (
            <button
              type="button"
              {...disabledClickProps<HTMLElement>(action.isBusy ?? false, ({ currentTarget }) => {
                // The button goes while the work is under way, and would take the focus with it.
                currentTarget.closest<HTMLElement>('.dl-conn')?.focus({ preventScroll: true });
                action.onClick();
              })}
            >
              {t(action.label)}
            </button>
          )}
        </p>
        {meta && <small>{t(meta)}</small>}
        {detail && (
          <details>
            <summary>
              {t(commonWords.details)}
              <Chevron dir="right" size={12} />
            </summary>
            <p>{t(detail)}</p>
          </details>
        )}
      </div>
    </Status>
  );
}
