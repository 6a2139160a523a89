import type { TextPair } from '@qd/core/text.ts';
import {
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  type ChangeEvent,
  type ComponentProps,
  type KeyboardEvent,
  type Ref,
  type SyntheticEvent,
} from 'react';
import { isComposing } from '../text/composing.ts';
import { useT } from '../text/useT.ts';
import { classNames } from './classNames.ts';
import { useInputProps } from './Field.tsx';
import { IconButton } from './IconButton.tsx';
import { Status } from './Status.tsx';
import './SecretInput.css';

/** Keeps password managers, spell checkers and the browser's memory away from a field. */
export const NO_AUTOFILL_PROPS = {
  autoComplete: 'off',
  autoCapitalize: 'none',
  autoCorrect: 'off',
  spellCheck: false,
  'data-1p-ignore': 'true',
  'data-lpignore': 'true',
} satisfies ComponentProps<'input'> & Record<`data-${string}`, string>;

export interface SecretField {
  /** Hands out what was typed, without blanks around it, and leaves the field empty and masked. */
  take: () => string;
  /** What is typed, as it is. The field keeps it. */
  read: () => string;
  /** Puts another text in its place. */
  write: (text: string) => void;
  focus: () => void;
}

export interface SecretInputProps extends Omit<
  ComponentProps<'textarea'>,
  'value' | 'defaultValue' | 'ref'
> {
  ref?: Ref<SecretField>;
  /** Names of the button that shows what was typed, and hides it. Without them there is none. */
  eye?: { show: string; hide: string };
  /** Stands in the field at first, without a trace in the markup. */
  initialText?: string;
  /** What is typed is no secret for now. The field keeps it when this changes. */
  plain?: boolean;
  /** For several values, each in a line of its own. Without it, Enter ends the one. */
  rows?: number;
  /** What there is to say of a value. The same function each time. */
  noteOn?: (value: string) => TextPair | undefined;
}

/**
 * A field for a secret, of which nothing stands in the page but there: no markup, no copy that fades
 * out. It keeps the lines of what is pasted, since a private key is worth nothing without them, but not
 * the end of the last one: with that, a token is another. And it is no password field, or browsers
 * would offer to keep what isn't the user's password.
 */
export function SecretInput({
  ref,
  eye,
  initialText = '',
  plain = false,
  rows = 1,
  noteOn,
  className,
  onChange,
  onKeyDown,
  ...rest
}: SecretInputProps) {
  const t = useT();
  const field = useRef<HTMLTextAreaElement>(null);
  const [note, setNote] = useState<TextPair>();
  const [isShown, setIsShown] = useState(false);
  const isReadable = isShown || plain;
  const inputProps = useInputProps({
    ...rest,
    mono: true,
    className: classNames(!isReadable && 'is-masked', className),
  });

  const [first] = useState(initialText);
  useLayoutEffect(() => {
    if (field.current && first) field.current.value = first;
  }, [first]);
  useLayoutEffect(() => setNote(noteOn?.(field.current?.value ?? '')), [noteOn]);

  useImperativeHandle(ref, () => ({
    take() {
      const value = field.current?.value.trim() ?? '';
      if (field.current) field.current.value = '';
      setNote(undefined);
      setIsShown(false);
      return value;
    },
    read: () => field.current?.value ?? '',
    write(text) {
      if (field.current) field.current.value = text;
      setNote(noteOn?.(text));
    },
    focus: () => field.current?.focus({ preventScroll: true }),
  }));

  function change(event: ChangeEvent<HTMLTextAreaElement>): void {
    const { currentTarget } = event;
    if (rows === 1 && currentTarget.value.endsWith('\n')) {
      currentTarget.value = currentTarget.value.replace(/\n+$/, '');
    }
    setNote(noteOn?.(currentTarget.value));
    onChange?.(event);
  }

  function endByEnter(event: KeyboardEvent<HTMLTextAreaElement>): void {
    onKeyDown?.(event);
    if (event.key !== 'Enter' || rows > 1 || isComposing(event.nativeEvent)) return;
    if (!event.defaultPrevented) submitForm(event.currentTarget.form);
    event.preventDefault();
  }

  // Browsers do the same for their password fields.
  const keepInside = (event: SyntheticEvent) => {
    if (!isReadable) event.preventDefault();
  };
  return (
    <div className={classNames('qd-secret', eye && 'has-eye')}>
      <textarea
        {...NO_AUTOFILL_PROPS}
        // Writing assistants send all that stands in a field of several lines to their services.
        data-gramm="false"
        data-enable-grammarly="false"
        {...inputProps}
        ref={field}
        rows={rows}
        data-secret=""
        onChange={change}
        onKeyDown={endByEnter}
        onCopy={keepInside}
        onCut={keepInside}
        onDragStart={keepInside}
      />
      {eye && (
        <IconButton
          icon={isShown ? 'eyeoff' : 'eye'}
          label={isShown ? eye.hide : eye.show}
          onClick={() => setIsShown(!isShown)}
        />
      )}
      {note && <Status className="qd-fld__msg">{t(note)}</Status>}
    </div>
  );
}

/** As the browser does it for a field of one line: by the form's button, if that can be pressed. */
function submitForm(form: HTMLFormElement | null): void {
  const buttons = [...(form?.elements ?? [])].filter((element) => element.matches('[type=submit]'));
  (buttons[0] as HTMLElement | undefined)?.click();
}
