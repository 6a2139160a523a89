import type { TextPair } from '@qd/core/text.ts';
import { useT } from '../text/useT.ts';
import { classNames } from './classNames.ts';
import { Icon } from './icons/Icon.tsx';
import './JumpToLatestButton.css';

const jumpTexts = {
  latest: { zh: '回到底部', en: 'Jump to latest' },
  writing: { zh: '{label}（正在输出）', en: '{label} (writing)' },
} satisfies Record<string, TextPair>;

export interface JumpToLatestButtonProps {
  visible: boolean;
  /** Something is being written down there. */
  busy?: boolean;
  onClick: () => void;
  label?: string;
}

/** Leads back to the end of a transcript. Hidden, it stays in the page to fade in and out. */
export function JumpToLatestButton({ visible, busy, onClick, label }: JumpToLatestButtonProps) {
  const t = useT();
  const name = label ?? t(jumpTexts.latest);
  return (
    <button
      type="button"
      className={classNames('qd-jump', visible && 'is-on', busy && 'is-busy')}
      title={name}
      aria-label={busy ? t(jumpTexts.writing, { label: name }) : name}
      aria-hidden={!visible || undefined}
      tabIndex={visible ? 0 : -1}
      onClick={onClick}
    >
      {busy && (
        <span className="qd-jump__dots">
          <i />
          <i />
          <i />
        </span>
      )}
      <Icon name="arrowup" className="qd-jump__arrow" />
    </button>
  );
}
