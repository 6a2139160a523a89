import type { Question } from '../../window.ts';

export interface BoxQuestion extends Omit<Question, 'kind'> {
  /** A warning is marked as one. */
  kind?: Question['kind'];
  /** Who asks, unless it is the app itself. */
  source?: string;
  /** A field for the answer, as `prompt` has one. */
  field?: string;
}

export interface BoxAnswer {
  button: number;
  text: string;
}

/**
 * Asks in a box above everything else in the document. Pages get this function's source: it must
 * stand alone.
 */
export function showQuestionBox(question: BoxQuestion): Promise<BoxAnswer> {
  /** A pointer that presses sooner was after what stood there before, where a page may have led it. */
  const readableAfterMs = 500;
  const box = document.createElement('dialog');
  const style = document.createElement('style');
  style.textContent = `
    dialog { box-sizing: border-box; width: 26rem; max-width: calc(100vw - 2rem);
      max-height: calc(100vh - 2rem); padding: 1.25rem; border: 1px solid #0002; border-radius: 12px;
      font: 14px/1.5 system-ui, sans-serif;
      color: light-dark(#1d1d1f, #f2f2f4); background: light-dark(#fff, #2a2a2d);
      box-shadow: 0 12px 40px #0004; overflow-wrap: anywhere }
    dialog::backdrop { background: #0003 }
    small { display: block; margin-bottom: .5rem; opacity: .7 }
    h1 { margin: 0; font-size: 15px; font-weight: 400; white-space: pre-wrap }
    h1:has(+ p) { font-weight: 600 }
    h1.warning::before { content: '!'; display: inline-grid; place-items: center; width: 1.25rem;
      height: 1.25rem; margin-right: .5rem; border-radius: 50%; font-size: 13px; font-weight: 700;
      color: #1d1d1f; background: #f5b53d }
    p { margin: .5rem 0 0; white-space: pre-wrap; opacity: .8 }
    input { box-sizing: border-box; width: 100%; margin-top: .75rem; padding: .4rem .6rem; font: inherit }
    footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: .5rem; margin-top: 1.25rem }
    button { min-width: 5rem; padding: .4rem .9rem; border: 1px solid #8886; border-radius: 8px;
      font: inherit; color: inherit; background: light-dark(#f4f4f6, #3a3a3e) }
    button:hover { background: light-dark(#e9e9ec, #46464b) }
    button:focus-visible { outline: 2px solid #3b82f6; outline-offset: 1px }`;

  const heading = document.createElement('h1');
  heading.textContent = question.message;
  if (question.kind === 'warning') {
    heading.className = 'warning';
    box.role = 'alertdialog';
  }
  box.append(style);
  if (question.source) {
    const source = document.createElement('small');
    source.textContent = question.source;
    box.append(source);
  }
  box.append(heading);
  if (question.detail) {
    const detail = document.createElement('p');
    detail.textContent = question.detail;
    box.append(detail);
  }
  const field = document.createElement('input');
  if (question.field !== undefined) {
    field.value = question.field;
    box.append(field);
  }

  return new Promise((resolve) => {
    function answer(button: number): void {
      // Closed before it goes, so that the focus returns to where it was.
      box.close();
      box.remove();
      resolve({ button, text: field.value });
    }

    const shownMs = performance.now();
    const footer = document.createElement('footer');
    const buttons = question.buttons.map((label, index) => {
      const button = document.createElement('button');
      button.textContent = label;
      button.addEventListener('click', ({ detail }) => {
        const isByPointer = detail > 0;
        const isTooSoon = performance.now() - shownMs < readableAfterMs;
        if (index === question.cancelButton || !isByPointer || !isTooSoon) answer(index);
      });
      return button;
    });
    // The first acts, and stands where the pages' own dialogs have it.
    footer.append(...buttons.toReversed());
    box.append(footer);

    box.addEventListener('cancel', (event) => {
      event.preventDefault();
      answer(question.cancelButton);
    });
    field.addEventListener('keydown', (event) => {
      if (event.key === 'Enter' && !event.isComposing) answer(question.defaultButton);
    });
    document.body.append(box);
    box.showModal();
    (field.isConnected ? field : buttons[question.defaultButton])?.focus();
  });
}
