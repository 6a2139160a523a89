import { createContext, useContext, useId, type ComponentProps, type ReactNode } from 'react';
import { classNames } from './classNames.ts';
import './Field.css';

/** What a field tells the input inside it. */
interface FieldFacts {
  inputId: string;
  messageId: string | undefined;
  invalid: boolean;
}

const FieldContext = createContext<FieldFacts | undefined>(undefined);

export interface FieldProps {
  label: ReactNode;
  hint?: ReactNode;
  /** Takes the place of the hint. */
  error?: ReactNode;
  /** Of the input. */
  id?: string;
  className?: string;
  children: ReactNode;
}

/** A label, one `Input` and what is to say about it. */
export function Field({ label, hint, error, id, className, children }: FieldProps) {
  const ownId = useId();
  const inputId = id ?? `fld${ownId}`;
  const invalid = Boolean(error);
  const message = error || hint;
  const messageId = message ? `${inputId}-msg` : undefined;

  return (
    <div
      className={classNames('qd-field', 'qd-fld', className)}
      data-invalid={invalid ? '' : undefined}
    >
      <label className="qd-fld__label" htmlFor={inputId}>
        {label}
      </label>
      <FieldContext value={{ inputId, messageId, invalid }}>{children}</FieldContext>
      {message && (
        <small
          id={messageId}
          className={classNames('qd-fld__msg', invalid && 'is-err')}
          role={invalid ? 'alert' : undefined}
        >
          {message}
        </small>
      )}
    </div>
  );
}

interface InputLook {
  invalid?: boolean;
  /** For code, keys and addresses. */
  mono?: boolean;
}

export type InputProps = ComponentProps<'input'> & InputLook;

/** A text input. Inside a `Field` it takes over the field's label, message and error. */
export function Input(props: InputProps) {
  return <input type="text" {...useInputProps(props)} />;
}

/** What makes an element an input of the kit, such as one that takes several lines. */
export function useInputProps<Props extends InputLook & ComponentProps<'input' | 'textarea'>>({
  invalid,
  mono,
  className,
  id,
  'aria-invalid': ariaInvalid,
  'aria-describedby': describedBy,
  ...rest
}: Props) {
  const field = useContext(FieldContext);
  const passedInvalid =
    ariaInvalid === undefined ? undefined : ariaInvalid === true || ariaInvalid === 'true';
  return {
    ...rest,
    id: id ?? field?.inputId,
    className: classNames('qd-input', 'qd-in', mono && 'mono', className),
    'aria-invalid': (invalid ?? passedInvalid ?? field?.invalid) || undefined,
    'aria-describedby': classNames(describedBy, field?.messageId),
  };
}
