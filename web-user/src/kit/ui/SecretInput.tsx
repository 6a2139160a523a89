import {
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  type ComponentProps,
  type Ref,
  type SyntheticEvent,
} from 'react';
import { classNames } from './classNames.ts';
import { Input, type InputProps } from './Field.tsx';
import { IconButton } from './IconButton.tsx';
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
  focus: () => void;
}

export interface SecretInputProps extends Omit<
  InputProps,
  'type' | 'value' | 'defaultValue' | 'ref'
> {
  ref?: Ref<SecretField>;
  /** Names of the button that shows what was typed, and hides it. Without them there is none. */
  eye?: { show: string; hide: string };
  /** Stands in the field at first, without a trace in the markup. */
  initialText?: string;
  /** What is typed is no secret for now. The field keeps it when this changes. */
  plain?: boolean;
}

/**
 * A field for a secret, which only the field itself holds: no state, no markup, no copy that fades
 * out. Where the style sheet can draw it masked it is no password field, or browsers would offer to
 * keep what isn't the user's password.
 */
export function SecretInput({
  ref,
  eye,
  initialText = '',
  plain = false,
  className,
  ...rest
}: SecretInputProps) {
  const field = useRef<HTMLInputElement>(null);
  const [isShown, setIsShown] = useState(false);
  const [canMask] = useState(canMaskText);
  const isReadable = isShown || plain;

  const [first] = useState(initialText);
  useLayoutEffect(() => {
    if (field.current && first) field.current.value = first;
  }, [first]);

  useImperativeHandle(ref, () => ({
    take() {
      const value = field.current?.value.trim() ?? '';
      if (field.current) field.current.value = '';
      setIsShown(false);
      return value;
    },
    read: () => field.current?.value ?? '',
    focus: () => field.current?.focus({ preventScroll: true }),
  }));

  // Browsers do the same for their password fields.
  const keepInside = (event: SyntheticEvent) => {
    if (!isReadable) event.preventDefault();
  };
  return (
    <div className={classNames('qd-secret', eye && 'has-eye')}>
      <Input
        mono
        {...NO_AUTOFILL_PROPS}
        {...rest}
        ref={field}
        type={canMask || isReadable ? 'text' : 'password'}
        autoComplete={canMask || plain ? 'off' : 'new-password'}
        className={classNames(!isReadable && 'is-masked', className)}
        data-secret=""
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
    </div>
  );
}

/** The style sheet can draw the text of a field masked. */
export function canMaskText(): boolean {
  return CSS.supports('-webkit-text-security', 'disc');
}
