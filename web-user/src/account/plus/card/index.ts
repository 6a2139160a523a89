// The user's plan as a card, and what can be done with it.

export { PlusCard, type PlusCardProps } from './PlusCard.tsx';
export { PlusEmptyCard, type PlusEmptyCardProps } from './PlusEmptyCard.tsx';
export { usePlusManage, type PlusManage } from './usePlusManage.ts';
