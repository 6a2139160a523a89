import type { Ref } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { Field, Input } from '#kit/ui/index.ts';
import { ACCOUNT_NAME_MAX } from '../providers/index.ts';
import { subscriptionTexts as texts } from './subscriptionTexts.ts';

export interface SubNameFieldProps {
  value: string;
  error: string;
  onChange: (name: string) => void;
  onEnter?: () => void;
  inputRef?: Ref<HTMLInputElement>;
  disabled?: boolean;
}

/** What the user calls a subscription account. */
export function SubNameField(props: SubNameFieldProps) {
  const { value, error, onChange, onEnter, inputRef, disabled } = props;
  const t = useT();
  return (
    <Field label={t(commonWords.name)} hint={t(texts.nameHint)} error={error}>
      <Input
        ref={inputRef}
        value={value}
        maxLength={ACCOUNT_NAME_MAX}
        autoComplete="off"
        spellCheck={false}
        disabled={disabled}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={({ key, nativeEvent }) => {
          if (key === 'Enter' && !isComposing(nativeEvent)) onEnter?.();
        }}
      />
    </Field>
  );
}
