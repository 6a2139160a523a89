// What commands print comes without the secrets that they were handed: which of them, and in which forms.

const HIDDEN = '***';
const MIN_LENGTH = 6;
/** A word or number that also stands where nobody means the secret, as in "image: postgres:16". */
const PLAIN = /^(?:[A-Z]?[a-z]{1,11}|[A-Z]{1,12}|\d{1,8})$/;
/** Around every key. */
const KEY_FRAME = /^-----(?:BEGIN|END) .*-----$/;

/** Whether a value stays in what commands print: agents would write "***" back in its place. */
export function isTooCommon(value: string): boolean {
  return linesToHide(value).length === 0;
}

/** Commands print the lines of a key one by one, with numbers or quotes between them. */
function linesToHide(value: string): string[] {
  const lines = value.split(/[\r\n]+/).map((line) => line.trim());
  return lines.filter(
    (line) => line.length >= MIN_LENGTH && !PLAIN.test(line) && !KEY_FRAME.test(line),
  );
}

/** As text, and as JSON, programs and shells write it between quotes. */
function formsOf(line: string): string[] {
  return [
    line,
    line.replaceAll(/[\\"]/g, '\\$&'),
    line.replaceAll(/[\\']/g, '\\$&'),
    line.replaceAll(/[\\"$`]/g, '\\$&'),
    line.replaceAll("'", `'\\''`),
    line.replaceAll("'", `'"'"'`),
  ];
}

/** Takes the values out of a text. */
export function hideValues(text: string, values: readonly string[]): string {
  const hider = createHider(values);
  return hider.push(text) + hider.flush();
}

/** Takes the values out of a text that comes in pieces, also one that is cut in two. */
export function createHider(values: readonly string[]) {
  // Of two that begin alike, the longer one counts.
  const wanted = [...new Set(values.flatMap(linesToHide).flatMap(formsOf))].toSorted(
    (a, b) => b.length - a.length,
  );
  const pattern = new RegExp(
    wanted.map((form) => form.replaceAll(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('|'),
  );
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
