// The models that the service itself provides: those of the plan, and those paid with the balance.

export { BalanceRow, type BalanceRowProps } from './BalanceRow.tsx';
export { ManagedRow, type ManagedRowProps } from './ManagedRow.tsx';
export {
  BalanceModelsSheet,
  PlusModelsSheet,
  type BalanceModelsSheetProps,
  type PlusModelsSheetProps,
} from './modelSheets.tsx';
