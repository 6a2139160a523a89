// What users have typed and not sent, kept for every composer.

export {
  clearAllDrafts,
  createDraftWriter,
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
} from './draftStore.ts';
