/*
 * Draws an icon button that copies a text and shows for a moment how that went. `useCopy` does the
 * work and holds the state, from which the label, the class and `data-state` follow. `CopyIcons`
 * is shared with the buttons that have no state of their own.
 */
import { commonWords } from '../../text/commonWords.ts';
import { useT } from '../../text/useT.ts';
import { classNames } from '../classNames.ts';
import { IconButton, type IconButtonProps } from '../IconButton.tsx';
import { Icon } from '../icons/Icon.tsx';
import { copyResultTexts, useCopy, type CopyOptions } from './copy.ts';
import './CopyButton.css';

/**
 * Leaves out what the button sets by itself, so that the spread props can't replace its name, icon
 * or click.
 */
type OtherButtonProps = Omit<IconButtonProps, 'label' | 'icon' | 'children' | 'onClick' | 'onCopy'>;

export interface CopyButtonProps extends CopyOptions, OtherButtonProps {
  /**
   * A function is called at each click, so the text is as fresh as the click.
   */
  text: string | (() => string);
  label?: string;
  /**
   * Also called after a failure, then with false.
   */
  onCopied?: (copied: boolean) => void;
  /** How the check mark comes in. */
  feedback?: 'pop' | 'fade';
}

export function CopyButton({
  text,
  label,
  copy: writer,
  resetMs,
  onCopied,
  feedback = 'pop',
  className,
  ...rest
}: CopyButtonProps) {
  const t = useT();
  const { state, copy } = useCopy({ copy: writer, resetMs });

  return (
    <IconButton
      {...rest}
      label={state === 'idle' ? (label ?? t(commonWords.copy)) : t(copyResultTexts[state])}
      icon={<CopyIcons />}
      className={classNames(
        'qd-cpb',
        feedback === 'fade' && 'qd-cpb--fade',
        state !== 'idle' && `is-${state}`,
        className,
      )}
      data-state={state}
      onClick={async () => {
        // A writer that fails gives false here instead of an error.
        const copied = await copy(text);
        onCopied?.(copied);
      }}
    />
  );
}

/** Both drawings; the style sheet shows the one that fits the state. */
export function CopyIcons() {
  return (
    <>
      <Icon name="copy" className="qd-cpb__i" />
      <Icon name="check" className="qd-cpb__ok" />
    </>
  );
}
