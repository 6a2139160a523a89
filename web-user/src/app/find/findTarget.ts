/** A list of rows as finding and copying see it, whether they are in the page or not. */
export interface FindTarget {
  /** One for each row, which it keeps while others come and go. */
  keys: readonly string[];
  /** What the row at an index says: roughly takes a fraction of the time. */
  textAt: (index: number, isRough?: boolean) => string;
  /** Brings a row into the middle of the view. */
  reveal: (index: number) => void;
  /** Scrolls, and holds those rows that are in the page, each in an element with `data-index`. */
  container: HTMLElement;
}
