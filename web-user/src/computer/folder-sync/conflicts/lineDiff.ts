/** A line that both texts have, only the new one or only the old one, or a gap between shown lines. */
export interface DiffLine {
  kind: ' ' | '+' | '-' | '…';
  text: string;
}

/** Larger products of changed lines on both sides would hold up the page. */
const MAX_CELLS = 2_000_000;
const MAX_SHOWN = 80;
const CONTEXT = 2;

/** What became of the old text's lines, in order; at the same place, removed ones first. */
export function lineDiff(oldText: string, newText: string): DiffLine[] {
  const before = linesIn(oldText);
  const after = linesIn(newText);
  const shorter = Math.min(before.length, after.length);
  let prefix = 0;
  while (prefix < shorter && before[prefix] === after[prefix]) prefix += 1;
  let suffix = 0;
  while (suffix < shorter - prefix && before.at(-1 - suffix) === after.at(-1 - suffix)) suffix += 1;

  return [
    ...linesOf(' ', before.slice(0, prefix)),
    ...middleDiff(
      before.slice(prefix, before.length - suffix),
      after.slice(prefix, after.length - suffix),
    ),
    ...linesOf(' ', before.slice(before.length - suffix)),
  ];
}

/** An empty file has no lines, not an empty one. */
function linesIn(text: string): string[] {
  return text === '' ? [] : text.split('\n');
}

function middleDiff(before: string[], after: string[]): DiffLine[] {
  const lines: DiffLine[] = [];
  let i = 0;
  let j = 0;
  if (before.length * after.length <= MAX_CELLS) {
    const width = after.length + 1;
    const common = commonCounts(before, after);
    while (i < before.length && j < after.length) {
      if (before[i] === after[j]) {
        lines.push({ kind: ' ', text: before[i]! });
        i += 1;
        j += 1;
      } else if (common[(i + 1) * width + j]! >= common[i * width + j + 1]!) {
        lines.push({ kind: '-', text: before[i]! });
        i += 1;
      } else {
        lines.push({ kind: '+', text: after[j]! });
        j += 1;
      }
    }
  }
  return [...lines, ...linesOf('-', before.slice(i)), ...linesOf('+', after.slice(j))];
}

/** How many lines the rests of both texts have in common, for each pair of starts. */
function commonCounts(before: string[], after: string[]): Uint32Array {
  // Numbers are compared ten times as fast as lines.
  const numbers = new Map<string, number>();
  const numberOf = (line: string) => {
    const number = numbers.get(line) ?? numbers.size;
    numbers.set(line, number);
    return number;
  };
  const old = Uint32Array.from(before, numberOf);
  const now = Uint32Array.from(after, numberOf);

  const width = now.length + 1;
  const counts = new Uint32Array((old.length + 1) * width);
  for (let i = old.length - 1; i >= 0; i -= 1) {
    const line = old[i];
    for (let j = now.length - 1; j >= 0; j -= 1) {
      const at = i * width + j;
      counts[at] =
        line === now[j]
          ? counts[at + width + 1]! + 1
          : Math.max(counts[at + width]!, counts[at + 1]!);
    }
  }
  return counts;
}

function linesOf(kind: DiffLine['kind'], texts: string[]): DiffLine[] {
  return texts.map((text) => ({ kind, text }));
}

/** The changed lines with those around them. Empty when nothing has changed. */
function diffContext(lines: readonly DiffLine[]): DiffLine[] {
  const isNear = new Uint8Array(lines.length);
  for (const [index, { kind }] of lines.entries()) {
    if (kind !== ' ') isNear.fill(1, Math.max(0, index - CONTEXT), index + CONTEXT + 1);
  }

  const shown: DiffLine[] = [];
  let hasGap = false;
  for (const [index, line] of lines.entries()) {
    if (!isNear[index]) {
      hasGap = true;
      continue;
    }
    if (shown.length + Number(hasGap) >= MAX_SHOWN) {
      hasGap = true;
      break;
    }
    if (hasGap) shown.push(GAP);
    hasGap = false;
    shown.push(line);
  }
  if (hasGap && shown.length > 0) shown.push(GAP);
  return shown;
}

const GAP: DiffLine = { kind: '…', text: '' };

/** Both texts as the other side sees them: `+` marks what only the shown side has. */
export function conflictDiffPair(
  localText: string,
  cloudText: string,
): { local: DiffLine[]; cloud: DiffLine[] } {
  const local = diffContext(lineDiff(cloudText, localText));
  return { local, cloud: local.map((line) => ({ ...line, kind: SWAPPED[line.kind] })) };
}

/** The beginning of a text that there is nothing to compare with. */
export function plainLines(text: string): DiffLine[] {
  const lines = text.split('\n', MAX_SHOWN + 1);
  return [...linesOf(' ', lines.slice(0, MAX_SHOWN)), ...(lines.length > MAX_SHOWN ? [GAP] : [])];
}

const SWAPPED = { ' ': ' ', '…': '…', '+': '-', '-': '+' } as const;
