import { prefersReducedMotion } from '../motion/motion.ts';

// A dialog is gone as soon as its owner no longer draws it. What fades out is a copy without a life
// of its own: nothing in it can be focused, found by its id, read aloud or searched.

const LONGEST_EXIT_MS = 400;
const DROPPED_ATTRIBUTES = [
  'id',
  'aria-label',
  'aria-labelledby',
  'aria-describedby',
  'title',
  'placeholder',
  'data-testid',
  'name',
  'for',
  'href',
];

/** Copies a dialog that is about to go. The returned function shows the copy once it has gone. */
export function copyForExit(dialog: HTMLDialogElement): () => void {
  const { left, top, width, height } = dialog.getBoundingClientRect();
  if (prefersReducedMotion() || !dialog.isConnected || !width || !height) return () => undefined;

  const copy = dialog.cloneNode(true) as HTMLDialogElement;
  copyFields(dialog, copy);
  // What stands above it goes on by itself.
  for (const element of copy.querySelectorAll('[popover]')) element.remove();
  for (const element of [copy, ...copy.querySelectorAll('*')]) {
    for (const name of DROPPED_ATTRIBUTES) element.removeAttribute(name);
  }
  textsToDrawings(copy);
  copy.ariaHidden = 'true';
  copy.inert = true;
  copy.open = true;
  copy.dataset.state = 'closed';
  Object.assign(copy.style, {
    position: 'fixed',
    display: 'flex',
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
    maxWidth: 'none',
    maxHeight: 'none',
    margin: '0',
    zIndex: '2147483000',
    pointerEvents: 'none',
  });
  const scrolled = dialog.querySelector('.sheet-bd')?.scrollTop ?? 0;

  return () => {
    // Later than the commit that removes the dialog. One that stays after all needs no copy.
    queueMicrotask(() => {
      if (!dialog.isConnected) show(copy, scrolled);
    });
  };
}

function show(copy: HTMLDialogElement, scrolled: number): void {
  const scrim = document.createElement('div');
  scrim.className = 'qd-settings dlg-ghost-scrim';
  scrim.ariaHidden = 'true';
  document.body.append(scrim, copy);
  const body = copy.querySelector('.sheet-bd');
  if (body) body.scrollTop = scrolled;

  const remove = () => {
    clearTimeout(latest);
    scrim.remove();
    copy.remove();
  };
  const latest = setTimeout(remove, LONGEST_EXIT_MS);
  copy.addEventListener('animationend', ({ target }) => {
    if (target === copy) remove();
  });
}

/** What was typed is no part of the markup. Secrets and files stay behind. */
function copyFields(from: HTMLElement, to: HTMLElement): void {
  const fields = from.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
  const copies = to.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
  copies.forEach((copy, index) => {
    const field = fields[index];
    copy.removeAttribute('value');
    copy.textContent = '';
    const isSecret = copy.type === 'password' || copy.dataset.secret !== undefined;
    if (copy.type !== 'file') copy.value = isSecret || !field ? '' : field.value;
  });
}

/** The style sheet draws the texts, so that they can't be found or selected. */
function textsToDrawings(copy: HTMLElement): void {
  const walker = document.createTreeWalker(copy, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  for (const text of texts) {
    if (!text.data.trim()) continue;
    const drawing = document.createElement('span');
    drawing.className = 'dlg-ghost-t';
    drawing.dataset.t = text.data;
    text.replaceWith(drawing);
  }
}
