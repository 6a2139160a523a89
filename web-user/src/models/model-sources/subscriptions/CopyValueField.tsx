import { useRef } from 'react';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, buttonClass, classNames, Field, Input, useCopy } from '#kit/ui/index.ts';
import { subscriptionTexts as texts } from './subscriptionTexts.ts';

export interface CopyValueFieldProps {
  label: string;
  value: string;
  /** To be read off and typed elsewhere. */
  big?: boolean;
  /** Can be opened here too, unless the address is unsafe. */
  href?: string;
}

/** A value for another place. Where the clipboard can't be written, it is selected instead. */
export function CopyValueField({ label, value, big = false, href }: CopyValueFieldProps) {
  const t = useT();
  const field = useRef<HTMLInputElement>(null);
  const { state, copy } = useCopy();
  const isCopied = state === 'done';
  return (
    <Field label={label}>
      <div className={classNames('sub-cv', big && 'is-big')}>
        <Input
          ref={field}
          mono
          readOnly
          value={value}
          onFocus={({ currentTarget }) => currentTarget.select()}
        />
        <Button
          aria-label={t(isCopied ? commonWords.copied : texts.copyNamed, { label })}
          onClick={async () => {
            if (await copy(value)) return;
            field.current?.focus();
            field.current?.select();
          }}
        >
          {t(isCopied ? commonWords.copied : commonWords.copy)}
        </Button>
        {href && safeUrl(href) && (
          <ExternalLink href={href} className={buttonClass({ variant: 'primary' })}>
            {t(commonWords.open)}
          </ExternalLink>
        )}
      </div>
    </Field>
  );
}
