// What users have typed and not sent, kept for every composer.

export {
  addComposer,
  clearAllDrafts,
  createDraftWriter,
  hasDrafts,
  joinDraftText,
  joinStoredDraft,
  onDraftUnstored,
  readDraft,
  removeSessionDrafts,
  runDraftOp,
  saveDraft,
  saveDraftsOnLeave,
  sentDraft,
  sideChatDraftKey,
  trackSentDraft,
  writeDraft,
  type Draft,
  type DraftJoin,
} from './draftStore.ts';
