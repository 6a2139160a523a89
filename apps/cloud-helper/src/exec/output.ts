/** What a command prints. Of too much, the beginning and the end stay. */
export interface Output {
  append: (text: string) => void;
  /** All since the last time. */
  take: () => { text: string; truncated?: boolean };
}

export const MAX_OUTPUT = 1024 * 1024;

export function createOutput(limit = MAX_OUTPUT): Output {
  const half = limit / 2;
  let head = '';
  let tail = '';
  let dropped = 0;

  function cutTail(): void {
    dropped += Math.max(0, tail.length - half);
    tail = tail.slice(-half);
  }

  return {
    append(text) {
      const room = half - head.length;
      if (room > 0) head += text.slice(0, room);
      tail += text.slice(Math.max(0, room));
      // Not at each piece: that would copy the whole end for every line.
      if (tail.length > 2 * half) cutTail();
    },
    take() {
      cutTail();
      const gap = dropped > 0 ? `\n… ${dropped} characters left out …\n` : '';
      const answer = { text: (head + gap + tail).toWellFormed(), ...(gap && { truncated: true }) };
      head = tail = '';
      dropped = 0;
      return answer;
    },
  };
}
