// What users have typed and not sent, kept for every composer.

export {
  clearAllDrafts,
  createDraftWriter,
  joinDraftText,
  joinStoredDraft,
  readDraft,
  removeSessionDrafts,
  runDraftOp,
  saveDraft,
  saveDraftsOnLeave,
  sentDraft,
  sideChatDraftKey,
  trackSentDraft,
  writeDraft,
  type DraftJoin,
} from './draftStore.ts';
