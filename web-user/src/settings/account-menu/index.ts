// The user at the foot of the rail, and the menu that belongs to them.

export { AccountMenu, type AccountMenuProps } from './AccountMenu.tsx';
export { LanguagePicker, type LanguagePickerProps } from './LanguagePicker.tsx';
