// How a user confirms what a project's cloud environment is made of.

export { buildEnvRows, type EnvReviewForm, type EnvRow } from './envRows.ts';
export { EnvReviewCard } from './EnvReviewCard.tsx';
export { EnvReviewSummary, type ReviewSummary } from './EnvReviewSummary.tsx';
