// The account: who the user is, what they pay, and how they leave.

export { AccountPane, type AccountPaneProps } from './AccountPane.tsx';
