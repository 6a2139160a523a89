// What users have typed and not sent, kept for every composer.

export {
  clearAllDrafts,
  createDraftWriter,
  DRAFT_SAVE_DELAY_MS,
  joinDraftText,
  joinStoredDraft,
  readDraft,
  runDraftOp,
  saveDraft,
  saveDraftsOnLeave,
  sentDraft,
  trackSentDraft,
  writeDraft,
  type DraftJoin,
  type DraftWriter,
} from './draftStore.ts';
