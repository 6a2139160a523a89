// The user's machines in the settings: what each may do, and what becomes of it.

export { registerMachinesPane } from './registerMachinesPane.tsx';
