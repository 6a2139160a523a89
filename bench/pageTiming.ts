// What the benchmarks' pages measure with.

export const nextTask = () => new Promise((resolve) => void setTimeout(resolve));

/** Resolves once the next frame is painted. */
export const nextFrame = () =>
  new Promise((resolve) => void requestAnimationFrame(() => setTimeout(resolve)));

/** How long the page is busy at a stretch until `done`. */
export async function longestTask(done: Promise<unknown>): Promise<number> {
  const tasks = new MessageChannel();
  let isDone = false;
  void done.then(() => (isDone = true));
  let longestMs = 0;
  while (!isDone) {
    const startedMs = performance.now();
    await new Promise((resolve) => {
      tasks.port1.onmessage = resolve;
      tasks.port2.postMessage(null);
    });
    longestMs = Math.max(longestMs, performance.now() - startedMs);
  }
  tasks.port1.close();
  return longestMs;
}

export async function typeSlowly(field: HTMLInputElement, text: string): Promise<void> {
  for (const letter of text) {
    field.focus();
    document.execCommand('insertText', false, letter);
    await new Promise((resolve) => void setTimeout(resolve, 60));
  }
}
