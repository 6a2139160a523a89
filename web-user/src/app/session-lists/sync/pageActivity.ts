/** Whether anybody looks at the page. */
export interface PageActivity {
  isVisible: () => boolean;
  /** Both return the removal of the listener. */
  onVisibilityChange: (listener: () => void) => () => void;
  onFocus: (listener: () => void) => () => void;
}

export const browserPage: PageActivity = {
  isVisible: () => !document.hidden,
  onVisibilityChange(listener) {
    document.addEventListener('visibilitychange', listener);
    return () => document.removeEventListener('visibilitychange', listener);
  },
  onFocus(listener) {
    window.addEventListener('focus', listener);
    return () => window.removeEventListener('focus', listener);
  },
};
