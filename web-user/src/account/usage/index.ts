// What the user's agents have used.

export { UsagePane } from './UsagePane.tsx';
