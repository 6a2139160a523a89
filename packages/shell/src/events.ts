/** Something that reports events. Listeners run at once, in the order in which they were added. */
export interface EventSource<Events> {
  /** Returns the removal of the listener. */
  on: <Type extends keyof Events>(
    type: Type,
    listener: (event: Events[Type]) => void,
  ) => () => void;
}

/** An event whose usual consequence a listener can stop. */
export interface Preventable {
  /** Counts only while the listeners run: after an `await` it comes too late. */
  prevent: () => void;
}
