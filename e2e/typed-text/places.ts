import type { Locator, Page } from 'playwright';

/** A place in which people write. */
export interface Place {
  name: string;
  /**
   * A chat shows it in all windows. For something new, it is the window's own, and kept until that is made. An
   * edit of what exists asks before it goes, and begins with what is stored.
   */
  of: 'chat' | 'new' | 'edit';
  /** What draws its fields, below `web-user/src`. */
  files: readonly string[];
  /** The page on which it is, or how one comes to have such a page. */
  path: string | ((page: Page) => Promise<string>);
  /** Leads from the page to the field, where that isn't in view. */
  open?: (page: Page) => Promise<void>;
  field?: (page: Page) => Locator;
  text?: string;
  /** What is typed there may be a secret: it never leaves the window in which it was typed. */
  secret?: (page: Page) => Locator;
  /** Lets go of the text. By default the button “Cancel” does. */
  letGo?: (page: Page, first: string) => Promise<void>;
}

export const goTo = (page: Page, path: string) =>
  page.evaluate((to) => void (location.hash = to), path);

export const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).click();
