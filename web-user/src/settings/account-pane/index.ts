// The account: who the user is, what they pay, and how they leave.

export { LinkedAccountPane } from './LinkedAccountPane.tsx';
