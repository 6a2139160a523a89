import { rightPanelTexts } from '#app/sessions/index.ts';
import { translate } from '#kit/text/language.ts';

/** The server may have to wake first. */
const COMPUTER_BUTTON_WAIT_MS = 20_000;
const SEARCH_MS = 200;

/** The view of the cloud server carries this attribute. */
const VIEW = '[data-computer-view]';

export type ComputerButton = 'full' | 'take';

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

/** Presses the button as soon as that can be done, in a view that is opened if there is none. */
export function pressComputerViewButton(kind: ComputerButton, openView: () => void): void {
  const button = findComputerViewButton(kind);
  if (button) {
    button.click();
    return;
  }
  if (!document.querySelector(VIEW)) openView();

  const endsAt = Date.now() + COMPUTER_BUTTON_WAIT_MS;
  const timer = setInterval(() => {
    const found = findComputerViewButton(kind);
    if (found || Date.now() >= endsAt) clearInterval(timer);
    found?.click();
  }, SEARCH_MS);
}
