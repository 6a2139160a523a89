/**
 * Tells, asked about each move of the pointer and each element that comes under it, whether the pointer
 * rests: then the page has moved below it.
 */
export function createRestCheck(): (event: PointerEvent) => boolean {
  let last: readonly [x: number, y: number] | undefined;
  return ({ clientX, clientY }) => {
    const isAtRest = last?.[0] === clientX && last[1] === clientY;
    last = [clientX, clientY];
    return isAtRest;
  };
}
