/** The pane that was last in view, for as long as this page runs. The settings open on it again. */
let lastPane = 'account';

export const readLastPane = (): string => lastPane;

export function rememberLastPane(id: string): void {
  lastPane = id;
}
