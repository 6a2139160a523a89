// The models that the service itself provides: those of the plan, and those paid with the balance.

export { BalanceRow } from './BalanceRow.tsx';
export { ManagedRow } from './ManagedRow.tsx';
export { BalanceModelsSheet, PlusModelsSheet } from './modelSheets.tsx';
