import {
  useId,
  useRef,
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  type RefObject,
} from 'react';
import { createPortal } from 'react-dom';
import { commonWords } from '../../text/commonWords.ts';
import { useT } from '../../text/useT.ts';
import { AnyText } from '../AnyText.tsx';
import { classNames } from '../classNames.ts';
import { IconButton } from '../IconButton.tsx';
import { Status } from '../Status.tsx';
import { isTextField } from '../writing.ts';
import './Dialog.css';
import { DialogFormContext, useFormExit, type DialogForm } from './DialogForm.ts';
import { useScopedTitle } from './DialogTitleScope.tsx';
import { copyForExit } from './exitCopy.ts';
import { useModal } from './useModal.ts';

const FIRST_FOCUS =
  ':is(input, select, textarea, .qd-btn--primary, .btn-danger-fill):enabled:not([readonly])';

export interface DialogProps {
  title: string;
  /** Stands before the title and is no part of the dialog's name. */
  titleBadge?: ReactNode;
  desc?: ReactNode;
  children?: ReactNode;
  footer?: ReactNode;
  /** The user wants to leave. The dialog stays until its owner no longer draws it. */
  onClose: () => void;
  /** What the user writes in it. The buttons that close the dialog discard that. */
  form?: DialogForm;
  /** Nobody has asked for it: it takes neither the focus nor a key from a user who is writing. */
  byItself?: boolean;
  /** Adds a close button. */
  closable?: boolean;
  /** In pixels; by default as high as the content. */
  height?: number;
  /** In pixels. */
  width?: number;
  wide?: boolean;
  /** For waiting and for results: a spinner or a mark above the text, all centred. */
  hero?: 'spin' | Exclude<ReactNode, string>;
  /** A `sheet` stands at the bottom of narrow windows. */
  variant?: 'dialog' | 'sheet';
  /** Where to start instead of the first field or the main button. */
  initialFocus?: RefObject<HTMLElement | null>;
  className?: string;
}

/** A modal dialog, open for as long as it is drawn. */
export function Dialog({
  title,
  titleBadge,
  desc,
  children,
  footer,
  onClose,
  form,
  byItself,
  closable,
  height,
  width,
  wide,
  hero,
  variant = 'dialog',
  initialFocus,
  className,
}: DialogProps) {
  const t = useT();
  const titleId = useId();
  const descId = useId();
  const scopedTitle = useScopedTitle();
  const isTouched = useRef(false);
  const exit = useFormExit(form);
  const leave = () => {
    if (exit.isHeld) return;
    if (form?.leave) form.leave(onClose);
    else onClose();
  };
  const modal = useModal({
    onClose: leave,
    byItself,
    focus: (element) => {
      if (initialFocus?.current) initialFocus.current.focus();
      else focusFirst(element);
    },
    onLeave: copyForExit,
  });

  function closeByPress(event: MouseEvent): void {
    // The backdrop belongs to the dialog element, as do gaps between the blocks of its content.
    if (event.target !== event.currentTarget || !isOutside(event)) return;
    // Such a touch puts the keyboard away, and no more.
    if (isTouched.current && isTextField(document.activeElement)) return;
    // The browser would take the focus from where the dialog gives it back.
    event.preventDefault();
    leave();
  }

  const words = <AnyText>{scopedTitle(title)}</AnyText>;
  const description = desc && (
    <p id={descId}>
      <AnyText>{desc}</AnyText>
    </p>
  );
  const style = {
    '--dlg-h': height === undefined ? undefined : `${height}px`,
    '--dlg-w': width === undefined ? undefined : `${width}px`,
  } as CSSProperties;

  return createPortal(
    <dialog
      {...modal}
      className={classNames('qd-settings', 'sheet', wide && 'wide', className)}
      aria-labelledby={titleId}
      aria-describedby={desc ? descId : undefined}
      tabIndex={-1}
      style={style}
      data-fixed={height === undefined ? undefined : ''}
      data-w={width === undefined ? undefined : ''}
      data-variant={variant === 'sheet' ? 'sheet' : undefined}
      onPointerDown={({ pointerType }) => {
        isTouched.current = pointerType === 'touch';
      }}
      onMouseDown={closeByPress}
    >
      {hero ? (
        <div className="cx-wait">
          {hero === 'spin' ? (
            <Status as="div" className="spin" aria-label={t(commonWords.waiting)} />
          ) : (
            <div className="bad">{hero}</div>
          )}
          <h3 id={titleId}>{words}</h3>
          {description}
          {children}
        </div>
      ) : (
        <>
          <div className="sheet-hd">
            {titleBadge ? (
              <h2 className="has-badge">
                {titleBadge}
                <span id={titleId}>{words}</span>
              </h2>
            ) : (
              <h2 id={titleId}>{words}</h2>
            )}
            {description}
          </div>
          <div className="sheet-bd">{children}</div>
        </>
      )}
      {footer !== undefined && (
        <DialogFormContext value={form}>
          <div className="sheet-ft">{footer}</div>
        </DialogFormContext>
      )}
      {closable && (
        <IconButton
          className="sheet-x"
          label={t(commonWords.close)}
          icon="close"
          disabled={exit.isHeld}
          onClick={() => {
            exit.discard();
            onClose();
          }}
        />
      )}
    </dialog>,
    document.body,
  );
}

/** What the dialog is for: its first field, else its main button. Never the close button. */
function focusFirst(dialog: HTMLElement): void {
  for (const element of dialog.querySelectorAll<HTMLElement>(FIRST_FOCUS)) {
    element.focus();
    // A field that isn't drawn, such as a file input behind a button, takes no focus.
    if (document.activeElement === element) return;
  }
  // The way out is no beginning. A main button that waits for a choice has it further up.
  const isChoiceLeft = dialog.querySelector('.qd-btn--primary:disabled');
  if (isChoiceLeft || document.activeElement?.closest('.sheet-x, .sheet-ft')) dialog.focus();
}

function isOutside({ currentTarget, clientX, clientY }: MouseEvent): boolean {
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
  return clientX < left || clientX > right || clientY < top || clientY > bottom;
}
