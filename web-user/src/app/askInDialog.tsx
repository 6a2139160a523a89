import { onePer } from '@qd/core/onePer.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { useEffect, type ReactNode } from 'react';
import { ToastProvider } from '#kit/ui/index.ts';
import { onAppReset, onUserGone } from './appReset.ts';
import type { AppServices } from './appServices.ts';
import { ErrorBoundary } from './ErrorBoundary.tsx';
import { useStore } from './useStore.ts';

// Questions that belong to no screen: they stay while the user goes from page to page, and end with
// the user whom they ask.

interface Question {
  readonly key: number;
  readonly dialog: ReactNode;
  /** Takes the dialog away without an answer. */
  readonly end: () => void;
}

interface Questions {
  readonly open: readonly Question[];
}

const questionsOf = onePer((_app: AppServices) => createStore<Questions>({ open: [] }));
let lastKey = 0;

/**
 * Asks the user something from anywhere. `draw` makes the dialog, which stays until it calls `answer`.
 * There is no answer when the user signs out first.
 */
export function askInDialog<Answer>(
  app: AppServices,
  draw: (answer: (value: Answer) => void) => ReactNode,
): Promise<Answer | undefined> {
  const store = questionsOf(app);
  lastKey += 1;
  const key = lastKey;
  return new Promise((resolve) => {
    function close(answer?: Answer): void {
      store.setState(({ open }) => ({ open: open.filter((question) => question.key !== key) }));
      resolve(answer);
    }
    const question = { key, dialog: draw(close), end: () => close() };
    store.setState(({ open }) => ({ open: [...open, question] }));
  });
}

/** Draws the open questions. Stands once in the interface, outside all pages. */
export function QuestionHost({ app }: { app: AppServices }) {
  const store = questionsOf(app);
  const { open } = useStore(store);

  useEffect(() => {
    const endAll = () => {
      for (const { end } of store.getState().open) end();
    };
    const undo = joinUndos([onAppReset(app, endAll), onUserGone(app, endAll)]);
    return () => {
      undo();
      endAll();
    };
  }, [app, store]);

  return (
    <ToastProvider>
      {open.map(({ key, dialog, end }) => (
        <ErrorBoundary key={key} resetKey="" fallback={<Unanswerable end={end} />}>
          {dialog}
        </ErrorBoundary>
      ))}
    </ToastProvider>
  );
}

/** In place of a dialog that can't be drawn: whoever asked goes on without an answer. */
function Unanswerable({ end }: Pick<Question, 'end'>) {
  useEffect(end, [end]);
  return null;
}
