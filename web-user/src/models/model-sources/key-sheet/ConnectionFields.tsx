/*
 * Draws the address and API format of a key from the sheet's form state and hands edits back to
 * it, with no state of its own. A known provider starts as one summary line, whose button unfolds
 * the same two fields that a custom endpoint shows at once. Typing reaches typeAddress with each
 * change, while settleAddress waits until the user leaves the field or presses Enter.
 */
import { useT } from '#kit/text/useT.ts';
import { Button, Field, Input, NO_AUTOFILL_PROPS } from '#kit/ui/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import type { ApiFormat } from '../providers/index.ts';
import { ConnectionSummary } from './SheetParts.tsx';
import { CUSTOM_PROVIDER, type KeyForm } from './useKeyForm.ts';

/**
 * A format added to ApiFormat fails to compile until it has a text here. Its button comes from
 * FORMATS, which the compiler doesn't check for completeness.
 */
const formatTexts = {
  openai: modelsTexts.openaiFormat,
  anthropic: modelsTexts.anthropicFormat,
} satisfies Record<ApiFormat, unknown>;

const FORMATS = ['openai', 'anthropic'] as const;

/** Where a key is sent to: a line for a known provider, fields for everything else. */
export function ConnectionFields({ sheet }: { sheet: KeyForm }) {
  const t = useT();
  const { provider, baseUrl, format } = sheet.values;
  // Until a provider is picked there is no address to show or edit.
  if (!provider) return null;

  if (provider !== CUSTOM_PROVIDER && !sheet.isUnfolded) {
    // Shortened for display, the stored address stays as it is: with `host/v1/` after the scheme,
    // the line shows `host/v1`.
    const address = baseUrl.replace(/^https?:\/\//, '').replace(/\/$/, '');
    return (
      <ConnectionSummary text={`${address} · ${t(formatTexts[format])}`}>
        <Button variant="bare" className="link" onClick={sheet.unfold}>
          {t(modelsTexts.editAddress)}
        </Button>
      </ConnectionSummary>
    );
  }

  return (
    <>
      <Field label="Base URL" hint={t(modelsTexts.privateAddressHint)}>
        <Input
          {...NO_AUTOFILL_PROPS}
          mono
          // The button that unfolds the fields goes with its line.
          autoFocus={sheet.isUnfolded}
          placeholder="https://…"
          value={baseUrl}
          onChange={({ target }) => sheet.typeAddress(target.value)}
          onBlur={({ currentTarget }) => {
            // Whoever looks something up in another window has not left the field.
            if (document.activeElement !== currentTarget) sheet.settleAddress();
          }}
          onKeyDown={({ key }) => key === 'Enter' && sheet.settleAddress()}
        />
      </Field>
      <div role="group" aria-label={t(modelsTexts.format)} className="qd-fld">
        <span className="qd-fld__label">{t(modelsTexts.format)}</span>
        <div className="ks-fm">
          {FORMATS.map((one) => (
            <Button
              key={one}
              size="sm"
              aria-pressed={one === format}
              onClick={() => sheet.change({ format: one })}
            >
              {t(formatTexts[one])}
            </Button>
          ))}
        </div>
        <small className="qd-fld__msg">{t(modelsTexts.formatHint)}</small>
      </div>
    </>
  );
}
