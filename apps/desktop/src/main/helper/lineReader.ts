export interface LineReaderOptions {
  onLine: (line: string) => void;
  /** Of the characters that wait for the end of their line. */
  maxLength: number;
  /** Called once for each line that is too long, which is dropped whole. */
  onTooLong: () => void;
}

/** Cuts a stream of text into lines, without their ends. */
export function createLineReader(options: LineReaderOptions): (text: string) => void {
  const { onLine, maxLength, onTooLong } = options;
  // Joined only once, since a long line comes in many pieces.
  let pieces: string[] = [];
  let length = 0;
  let isSkipping = false;

  return (text) => {
    let start = 0;
    for (let end = text.indexOf('\n'); end !== -1; end = text.indexOf('\n', start)) {
      const rest = text.slice(start, end);
      start = end + 1;
      const line = pieces.length > 0 ? pieces.join('') + rest : rest;
      pieces = [];
      length = 0;
      if (isSkipping) isSkipping = false;
      else onLine(line);
    }
    if (isSkipping || start === text.length) return;

    pieces.push(text.slice(start));
    length += text.length - start;
    if (length <= maxLength) return;
    pieces = [];
    length = 0;
    isSkipping = true;
    onTooLong();
  };
}
