// Which models suit background work, and which of them a new source gets.

export * from './assistantDefaults.ts';
export { sortModels } from './modelOrder.ts';
