/**
 * Runs tasks one at a time, in the order given. A failure reaches only who gave the task; the next
 * one runs all the same.
 */
export function createOrder(): <Result>(task: () => Promise<Result>) => Promise<Result> {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const run = last.then(task, task);
    last = run;
    return run;
  };
}
