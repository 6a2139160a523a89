const SLICE_MS = 10;

/** Goes through a long list in short tasks, between which the page draws and answers. */
export async function eachInSlices<Item>(
  items: ArrayLike<Item>,
  visit: (item: Item) => void,
): Promise<void> {
  let endsAt = performance.now() + SLICE_MS;
  for (let index = 0; index < items.length; index += 1) {
    if (performance.now() >= endsAt) {
      await nextTask();
      endsAt = performance.now() + SLICE_MS;
    }
    visit(items[index]!);
  }
}

/** Sooner than a timer, which waits longer each time, and a whole second behind another tab. */
export function nextTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
