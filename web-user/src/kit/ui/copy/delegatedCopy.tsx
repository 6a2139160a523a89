/*
 * Lets one click listener on a container serve all copy buttons inside it. The result of a copy is
 * written straight into the button's classes and attributes, past React, and a timer for each
 * button takes it back. The hook installs the listener when the element is there and removes it
 * when the element changes or the component goes, which also resets the buttons that still show a
 * result.
 */
import { useEffect, type RefObject } from 'react';
import { commonWords } from '../../text/commonWords.ts';
import { translate } from '../../text/language.ts';
import { useT } from '../../text/useT.ts';
import { classNames } from '../classNames.ts';
import { IconButton, type IconButtonProps } from '../IconButton.tsx';
import { useLatest } from '../useLatest.ts';
import { useRefElement } from '../useRefElement.ts';
import { copyResultTexts, copyResetMs, tryCopy, type CopyOptions } from './copy.ts';
import { CopyIcons } from './CopyButton.tsx';
import './CopyButton.css';

// Lists with hundreds of copy buttons: the buttons have no state and no listener of their own, one
// listener on the container does the work.

const BUTTON = 'button[data-qd-copy]';

export interface DelegatedCopyButtonProps extends Omit<IconButtonProps, 'label' | 'icon'> {
  label?: string;
}

/** Works inside a container with `useDelegatedCopy`. */
export function DelegatedCopyButton({ label, className, ...rest }: DelegatedCopyButtonProps) {
  const t = useT();
  const name = label ?? t(commonWords.copy);
  return (
    <IconButton
      {...rest}
      label={name}
      icon={<CopyIcons />}
      className={classNames('qd-cpb', className)}
      data-state="idle"
      data-qd-copy=""
      data-qd-copy-label={name}
    />
  );
}

export interface DelegatedCopyOptions extends CopyOptions {
  /** What a button copies. Nothing: the click is ignored. */
  text: (button: HTMLButtonElement) => string | null | undefined;
  onCopied?: (copied: boolean, button: HTMLButtonElement) => void;
}

function installDelegatedCopy(
  container: HTMLElement,
  options: DelegatedCopyOptions | (() => DelegatedCopyOptions),
): () => void {
  // Holds the buttons that show a result now, each with the one timer that will end it.
  const resets = new Map<HTMLButtonElement, ReturnType<typeof setTimeout>>();
  let isInstalled = true;

  async function copyByClick({ target }: MouseEvent): Promise<void> {
    // The click may land on the icon, so the search goes upwards. It can climb past the container,
    // which is why `contains` is checked as well.
    const button = target instanceof Element && target.closest<HTMLButtonElement>(BUTTON);
    if (!button || button.disabled || !container.contains(button)) return;
    // Read at the click and before the wait, so options that change while copying count only from
    // the next click.
    const { text, copy, resetMs, onCopied } = typeof options === 'function' ? options() : options;
    const content = text(button);
    // An empty string is not ignored: it goes to the writer.
    if (content === null || content === undefined) return;

    const copied = await tryCopy(content, copy);
    // After the removal no result is shown and no timer started, but `onCopied` still hears how it
    // went.
    if (isInstalled) {
      showResult(button, copied ? 'done' : 'failed');
      // A second copy counts its time from the start, instead of being cut short by the first
      // timer.
      clearTimeout(resets.get(button));
      resets.set(
        button,
        setTimeout(() => reset(button), resetMs ?? copyResetMs()),
      );
    }
    onCopied?.(copied, button);
  }

  function reset(button: HTMLButtonElement): void {
    clearTimeout(resets.get(button));
    resets.delete(button);
    showResult(button, 'idle');
  }

  const listener = (event: MouseEvent) => void copyByClick(event);
  container.addEventListener('click', listener);
  return () => {
    isInstalled = false;
    container.removeEventListener('click', listener);
    // `reset` deletes the entry being visited, which a Map allows during its own iteration.
    for (const button of resets.keys()) reset(button);
  };
}

/** Serves the copy buttons inside an element for as long as it exists. */
export function useDelegatedCopy(
  container: RefObject<HTMLElement | null>,
  options: DelegatedCopyOptions,
): void {
  const element = useRefElement(container);
  const latest = useLatest(options);
  useEffect(() => {
    if (!element) return undefined;
    // Options are fetched through the ref at each click, so new ones on every render don't install
    // the listener again.
    return installDelegatedCopy(element, () => latest.current);
  }, [element, latest]);
}

function showResult(button: HTMLButtonElement, state: 'idle' | 'done' | 'failed'): void {
  button.classList.toggle('is-done', state === 'done');
  button.classList.toggle('is-failed', state === 'failed');
  button.dataset.state = state;
  // The result overwrites `ariaLabel`, so the idle name has to come from the attribute where the
  // button keeps it.
  const label =
    state === 'idle'
      ? (button.dataset.qdCopyLabel ?? translate(commonWords.copy))
      : translate(copyResultTexts[state]);
  button.ariaLabel = label;
  // A tip is only changed where there is one, never added.
  if (button.dataset.tip !== undefined) button.dataset.tip = label;
}
