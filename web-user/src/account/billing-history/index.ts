// What the user has paid for the plan, and been given with it.

export { BillingHistory, type BillingHistoryProps } from './BillingHistory.tsx';
