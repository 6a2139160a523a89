// The user at the foot of the rail, and the menu that belongs to them.

export { AccountMenu } from './AccountMenu.tsx';
export { LanguagePicker } from './LanguagePicker.tsx';
