// What the user has paid for the plan, and been given with it.

export { BillingHistory } from './BillingHistory.tsx';
