import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, IconButton, Input } from '#kit/ui/index.ts';
import {
  editablePreviewAddress,
  parsePreviewAddress,
  previewStore,
  previewTexts,
  usePreviewState,
} from '../model/index.ts';

export interface AddressFieldProps {
  sessionId: string;
  active: boolean;
  /** Opens the address in the browser. */
  onExt: () => void;
}

/** Shows where the tab is, and leads it elsewhere. */
export function AddressField({ sessionId, active, onExt }: AddressFieldProps) {
  const t = useT();
  const { pv, focusAddr } = usePreviewState(sessionId);
  const field = useRef<HTMLInputElement>(null);
  /** What the user types; undefined while the field follows the tab. */
  const [typed, setTyped] = useState<{ text: string; tabId: number }>();
  // The text belonged to the tab that was in view.
  if (typed && typed.tabId !== pv.active) setTyped(undefined);
  const shown = editablePreviewAddress(pv.cur);

  const isAsked = active && focusAddr === pv.active;
  useEffect(() => {
    if (!isAsked) return undefined;
    // The menu from which the tab was opened gives the focus back first.
    const timer = setTimeout(() => {
      field.current?.focus();
      previewStore.focusedAddr(sessionId);
    });
    return () => clearTimeout(timer);
  }, [isAsked, sessionId]);

  function type(text: string): void {
    setTyped({ text, tabId: pv.active });
    previewStore.setErr(sessionId, false);
  }
  function restore(): void {
    setTyped(undefined);
    previewStore.setErr(sessionId, false);
  }
  function submit(): void {
    const text = typed?.text ?? shown;
    // What is shown leaves out the last slash, which some servers insist on.
    const address = pv.cur !== null && text === shown ? { url: pv.cur } : parsePreviewAddress(text);
    if (!address) {
      restore();
      return;
    }
    if ('err' in address) {
      previewStore.setErr(sessionId, true);
      return;
    }
    setTyped(undefined);
    previewStore.go(sessionId, address.url);
    field.current?.blur();
  }
  function pressKey(event: KeyboardEvent<HTMLInputElement>): void {
    if (isComposing(event.nativeEvent)) return;
    if (event.key === 'Enter') submit();
    if (event.key !== 'Escape') return;
    // It leaves the field and nothing else.
    event.preventDefault();
    event.stopPropagation();
    restore();
    field.current?.blur();
  }

  return (
    <div className="pv-ad">
      <Input
        ref={field}
        value={typed?.text ?? shown}
        aria-label={t(previewTexts.address)}
        aria-invalid={pv.err || undefined}
        placeholder={t(previewTexts.addressPh)}
        spellCheck={false}
        autoComplete="off"
        autoCapitalize="off"
        enterKeyHint="go"
        onFocus={(event) => event.target.select()}
        onChange={(event) => type(event.target.value)}
        onKeyDown={pressKey}
        onBlur={restore}
      />
      {pv.cur !== null && (
        <IconButton
          size="sm"
          tip="up"
          icon={<Icon name="external" size={14} />}
          label={t(commonWords.openInBrowser)}
          // The field keeps the focus.
          onPointerDown={(event) => event.preventDefault()}
          onClick={onExt}
        />
      )}
    </div>
  );
}
