// What the user reads where the plan doesn't allow something.

export { PlanGuideCard } from './PlanGuideCard.tsx';
export {
  isPlanRequiredNoSubscription,
  planGuideForError,
  planGuideForSession,
  type PlanGuide,
} from './planGuides.ts';
