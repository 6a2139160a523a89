const HIDDEN = '***';

/** Takes the values out of a text. */
export function hideValues(text: string, values: readonly string[]): string {
  const hider = createHider(values);
  return hider.push(text) + hider.flush();
}

/** Takes the values out of a text that comes in pieces, also one that is cut in two. */
export function createHider(values: readonly string[]) {
  // Of two that begin alike, the longer one counts.
  const wanted = values.filter(Boolean).toSorted((a, b) => b.length - a.length);
  const pattern = new RegExp(wanted.map((value) => RegExp.escape(value)).join('|'));
  const longest = wanted[0]?.length ?? 0;
  let waiting = '';

  /** Where the end of the text begins that may still become a value. */
  function openEnd(text: string): number {
    for (let start = Math.max(0, text.length - longest + 1); start < text.length; start++) {
      const end = text.slice(start);
      if (wanted.some((value) => value.length > end.length && value.startsWith(end))) return start;
    }
    return text.length;
  }

  function take(endOf: (text: string) => number): string {
    let shown = '';
    for (;;) {
      const end = endOf(waiting);
      const found = pattern.exec(waiting);
      if (!found || found.index >= end) {
        shown += waiting.slice(0, end);
        waiting = waiting.slice(end);
        return shown;
      }
      shown += waiting.slice(0, found.index) + HIDDEN;
      waiting = waiting.slice(found.index + found[0].length);
    }
  }

  return {
    push(text: string): string {
      if (longest === 0) return text;
      waiting += text;
      return take(openEnd);
    },
    /** The rest, once nothing follows. */
    flush: (): string => (waiting === '' ? '' : take((text) => text.length)),
  };
}
