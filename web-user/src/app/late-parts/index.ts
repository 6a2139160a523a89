// The parts of the interface that load with their first use.

export { latePage, MissingPage } from './MissingPage.tsx';
export { latePart } from './latePart.tsx';
export { loadCode, pageReloader } from './loadCode.ts';
export { MissingPart, MissingSheet, NothingMissing } from './MissingPart.tsx';
