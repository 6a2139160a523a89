// The user's plan as a card, and what can be done with it.

export { PlusCard } from './PlusCard.tsx';
export { PlusEmptyCard } from './PlusEmptyCard.tsx';
export { usePlusManage, type PlusManage } from './usePlusManage.ts';
