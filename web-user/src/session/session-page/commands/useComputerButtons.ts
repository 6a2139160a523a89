import { useEffect, useRef } from 'react';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { translate } from '#kit/text/language.ts';

/** The server may have to wake first. */
const COMPUTER_BUTTON_WAIT_MS = 20_000;
const SEARCH_MS = 200;

/** The view of the cloud server carries this attribute. */
const VIEW = '[data-computer-view]';

type ComputerButton = 'full' | 'take';

/** A button of the shown view of the cloud server, once it can be pressed. */
function findComputerViewButton(kind: ComputerButton): HTMLButtonElement | undefined {
  const buttons = document.querySelector(VIEW)?.querySelectorAll('button') ?? [];
  const button = [...buttons].find((candidate) =>
    kind === 'full'
      ? candidate.ariaLabel === translate(rightPanelTexts.fullView)
      : candidate.textContent.trim() === translate(rightPanelTexts.takeControl),
  );
  return button?.disabled ? undefined : button;
}

/**
 * Presses the button as soon as that can be done, in a view that is opened if there is none.
 * Returns the end of the wait.
 */
function pressComputerViewButton(kind: ComputerButton, openView: () => void): () => void {
  const button = findComputerViewButton(kind);
  if (button) {
    button.click();
    return () => undefined;
  }
  if (!document.querySelector(VIEW)) openView();

  const endsAt = Date.now() + COMPUTER_BUTTON_WAIT_MS;
  const timer = setInterval(() => {
    const found = findComputerViewButton(kind);
    if (found || Date.now() >= endsAt) clearInterval(timer);
    found?.click();
  }, SEARCH_MS);
  return () => clearInterval(timer);
}

/** To press a button of the chat's cloud server. The wait for it ends with the chat. */
export function useComputerButtons(): (kind: ComputerButton, openView: () => void) => void {
  const endWait = useRef<() => void>(undefined);
  useEffect(() => () => endWait.current?.(), []);

  return (kind, openView) => {
    endWait.current?.();
    endWait.current = pressComputerViewButton(kind, openView);
  };
}
