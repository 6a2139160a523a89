import type { TimelineHandle } from '../../timeline/index.ts';

/** So long a row may take to be drawn after the list has scrolled to it. */
const REVEAL_FRAME_LIMIT = 30;

export interface RowControl {
  rowKey: string;
  /** Selectors of what to press, the preferred one first. */
  controls: readonly string[];
  align: 'center' | 'end';
}

/** Shows a row and presses a control in it. A text area gets the focus instead. */
export function pressInRow(
  timeline: TimelineHandle | null,
  { rowKey, controls, align }: RowControl,
): void {
  let framesLeft = REVEAL_FRAME_LIMIT;
  timeline?.scrollToKey(rowKey, align);
  requestAnimationFrame(press);

  function press(): void {
    const row = timeline?.scrollElement?.querySelector(`[data-key="${CSS.escape(rowKey)}"]`);
    const control = controls
      .map((selector) => row?.querySelector<HTMLElement>(selector))
      .find((found) => found);
    framesLeft -= 1;
    if (control instanceof HTMLTextAreaElement) control.focus();
    else if (control) pressIfEnabled(control);
    else if (framesLeft > 0) requestAnimationFrame(press);
  }
}

function pressIfEnabled(control: HTMLElement): void {
  if (!control.matches(':disabled, [aria-disabled="true"]')) control.click();
}
