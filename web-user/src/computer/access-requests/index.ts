// What agents want to reach on this computer, and the user's answer.

export { registerAccessRequests } from './registerAccessRequests.tsx';
