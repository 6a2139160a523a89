// What the user is greeted with before a new task.

export { greetingScope } from './greetingMemory.ts';
export { NewTaskGreeting } from './NewTaskGreeting.tsx';
export { useGreetingActivity } from './useGreetingActivity.ts';
