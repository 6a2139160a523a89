/**
 * What a window's bridge script finds in its scope as `shellBridge`: declare it there as
 * `declare const shellBridge: ShellBridge`. The script is a classic one, bundled to one file. It
 * runs on every load in the main frame of the packaged pages, before their own scripts, which can't
 * reach this object.
 */
export interface ShellBridge {
  /**
   * Plain data and byte arrays cross, as copies. Rejects with an error that carries the message of
   * the host's failure alone.
   */
  invoke: (channel: string, ...args: unknown[]) => Promise<unknown>;
  /** Returns the removal of the listener. */
  on: (channel: string, listener: (payload: unknown) => void) => () => void;
  /** Of a picked, pasted or dropped file; "" when it has none. */
  pathForFile: (file: Blob) => Promise<string>;
  /** Places a frozen object on the page's global scope. */
  expose: (name: string, value: object) => void;
}
