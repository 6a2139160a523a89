export interface KeyNumbers {
  /** Takes in the keys of each render. */
  follow: (keys: readonly string[]) => void;
  at: (index: number) => number | undefined;
}

/**
 * Gives each key of a list a number that stays, also when the key leaves the list and returns. The
 * virtualizer looks up all rows whenever one comes, and finds them by number in a third of the time.
 */
export function createKeyNumbers(
  /** Keys that may come, numbered from 0 on. */
  known: readonly string[],
): KeyNumbers {
  const numbers: number[] = [];
  /** Of the keys that aren't in the list. */
  const away = new Map(known.map((key, number) => [key, number]));
  let next = known.length;
  let keysBefore: readonly string[] = [];

  function numberOf(key: string): number {
    // To look up a text, even in an empty map, the browser has to read all of it.
    const number = away.size > 0 ? away.get(key) : undefined;
    if (number === undefined) return next++;
    away.delete(key);
    return number;
  }

  return {
    follow(keys) {
      if (keys === keysBefore) return;
      // Rows came or went only between the same beginning and the same end.
      const length = Math.min(keys.length, keysBefore.length);
      let start = 0;
      while (start < length && Object.is(keys[start], keysBefore[start])) start += 1;
      let atEnd = 0;
      while (atEnd < length - start && keys.at(-1 - atEnd) === keysBefore.at(-1 - atEnd))
        atEnd += 1;

      const endBefore = keysBefore.length - atEnd;
      for (let at = start; at < endBefore; at += 1) away.set(keysBefore[at]!, numbers[at]!);
      const kept = numbers.slice(endBefore);
      const end = keys.length - atEnd;
      numbers.length = end;
      // The keys that are known are mostly those of the last rows.
      for (let at = end - 1; at >= start; at -= 1) numbers[at] = numberOf(keys[at]!);
      for (const number of kept) numbers.push(number);
      keysBefore = keys;
    },
    at: (index) => numbers[index],
  };
}
