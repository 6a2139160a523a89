// Fields that keep no text, by what draws them, below `web-user/src`. Searches (`SearchInput`) don't either.

/** Their names are of one line, and close with them. */
const names = [
  'app/NameDialog.tsx',
  'models/model-sources/subscriptions/SubNameField.tsx',
  'panel/shares/CreateShareDialog.tsx',
  'session/session-page/header/ChatTitleEditor.tsx',
  'sidebar/session-menu/RenameDialog.tsx',
];

/** They find or open something. */
const searches = [
  'account/billing-history/BillingHistory.tsx',
  'app/shortcuts/CommandMenu.tsx',
  'models/model-sources/key-sheet/ProviderField.tsx',
  'panel/preview/browser/AddressField.tsx',
  'app/find/FindPanel.tsx',
];

/** They confirm this very step, or end with it. */
const steps = [
  'models/model-sources/subscriptions/LoginPaste.tsx',
  'projects/delete/DeleteProjectDialog.tsx',
  'settings/account-pane/DeleteDataDialog.tsx',
];

/** Nobody types there. */
const shown = ['models/model-sources/subscriptions/CopyValueField.tsx'];

/** They keep something new as well. Only the app's own window has them, and the tests beside them hold it. */
const windowOnly = [
  'computer/machines/pane/AccessSection.tsx',
  'computer/machines/pane/EnvSection.tsx',
  'projects/create/NewLocalProjectSheet.tsx',
];

export const otherFields: readonly string[] = [
  ...names,
  ...searches,
  ...steps,
  ...shown,
  ...windowOnly,
];
