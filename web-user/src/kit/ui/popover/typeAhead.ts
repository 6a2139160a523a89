/** How long typing may pause before the next letter begins a new search. */
const PAUSE_MS = 700;

/**
 * Finds options by their first letters. The same letter after a pause steps on to the next option
 * that begins with it; letters in quick succession make the search text longer.
 */
export function createTypeAhead() {
  let typed = '';
  let pause: ReturnType<typeof setTimeout> | undefined;

  return function find<Option extends { textContent: string | null }>(
    letter: string,
    options: readonly Option[],
    focused: unknown,
  ): Option | undefined {
    typed += letter.toLowerCase();
    clearTimeout(pause);
    pause = setTimeout(() => (typed = ''), PAUSE_MS);

    const current = options.findIndex((option) => option === focused);
    const start = typed.length === 1 ? current + 1 : Math.max(current, 0);
    const inOrder = [...options.slice(start), ...options.slice(0, start)];
    return inOrder.find((option) => option.textContent?.trim().toLowerCase().startsWith(typed));
  };
}
