/**
 * One undo for several. The last one goes first, as it may stand on those before it, and each of them
 * once, however often the whole is called. What is added to the list meanwhile is undone as well.
 */
export function joinUndos(undos: (() => unknown)[]): () => void {
  return () => {
    while (undos.length > 0) undos.pop()?.();
  };
}
