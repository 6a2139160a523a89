import type { AskEntries, AskQuestion } from './askModel.ts';

/** What the user has begun to answer. */
export interface AskDraft extends AskEntries {
  /** The question in view. */
  index: number;
}

const MAX_DRAFTS = 50;
const EMPTY: AskDraft = { index: 0, picked: {}, texts: {} };

/** Keeps begun answers while their cards are out of the page, by approval id. Secrets never get in. */
function createAskDrafts() {
  const drafts = new Map<string, AskDraft>();

  return {
    read: (id: string): AskDraft => drafts.get(id) ?? EMPTY,
    keep(id: string, questions: readonly AskQuestion[], { index, picked, texts }: AskDraft): void {
      drafts.delete(id);
      const open = questions.filter((question) => !question.isSecret && texts[question.id]);
      const kept = Object.fromEntries(open.map((question) => [question.id, texts[question.id]!]));
      const isEmpty =
        index === 0 &&
        open.length === 0 &&
        Object.values(picked).every((labels) => labels.length === 0);
      if (isEmpty) return;
      drafts.set(id, { index, picked, texts: kept });
      if (drafts.size > MAX_DRAFTS) drafts.delete(drafts.keys().next().value!);
    },
    forget: (id: string): void => void drafts.delete(id),
    clear: (): void => drafts.clear(),
  };
}

export type AskDrafts = ReturnType<typeof createAskDrafts>;

/** One for all cards: a request may move from the timeline to the dock and back while it is answered. */
export const askDrafts = createAskDrafts();
