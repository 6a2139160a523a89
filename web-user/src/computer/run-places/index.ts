// Where tasks run, said and chosen.

export { registerRunPlaces } from './registerRunPlaces.tsx';
