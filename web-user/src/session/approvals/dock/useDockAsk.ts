import { useEffect, useLayoutEffect, useMemo, useRef, type RefObject } from 'react';
import { useT } from '#kit/text/useT.ts';
import { useLatest } from '#kit/ui/index.ts';
import type { ApprovalChoice } from '../answers/index.ts';
import { registerApprovalKeys, type ApprovalKey } from '../approvalKeys.ts';
import { createAskDrafts } from '../askDrafts.ts';
import { askOf } from '../askModel.ts';
import type { RequestBodyProps } from '../cards/parts.tsx';
import { useAnswering } from '../useAnswering.ts';
import { useAskEntries } from '../useAskEntries.ts';

/** What the user has begun to answer in docks. */
export const dockAskDrafts = createAskDrafts();

/** A permission or questions in the dock: what is asked, what the user has entered, how it's sent. */
export function useDockAsk(
  { sessionId, approval, hold = false }: RequestBodyProps,
  box: RefObject<HTMLElement | null>,
) {
  const t = useT();
  const id = approval.approval_id;
  const model = useMemo(() => askOf(approval, t), [approval, t]);
  const { questions, isForm, isPermission, ownWords } = model;
  const entries = useAskEntries(id, questions, dockAskDrafts);
  const { index, question, picked, isAnswered, choose } = entries;
  const { given, isClosed, error, answer } = useAnswering(sessionId, approval);

  const isIdle = isClosed || hold;
  const canSubmit = isPermission || isAnswered(question);
  const isLast = index === questions.length - 1;
  const ownText = entries.texts[question.id] ?? '';

  // The fields change with the question, and take the focus with them.
  const hadFocus = useRef(false);
  function turnTo(position: number): void {
    hadFocus.current = box.current?.contains(document.activeElement) ?? false;
    entries.goTo(position);
  }
  useLayoutEffect(() => {
    if (!hadFocus.current) return;
    hadFocus.current = false;
    const field = box.current?.querySelector<HTMLElement>('.ask-bd :is(input, textarea)');
    field?.focus({ preventScroll: true });
  }, [box, index]);

  function send(choice: ApprovalChoice): void {
    if (isIdle) return;
    void answer(choice).then((isOver) => isOver && dockAskDrafts.forget(id));
  }

  function submit(): void {
    if (isIdle || !canSubmit) return;
    if (isPermission) {
      send({ decision: 'allow' });
    } else if (!isForm) {
      const [label] = picked[question.id] ?? [];
      const option = question.options.find((candidate) => candidate.label === label);
      send(option?.choice ?? { decision: ownWords, answer: ownText.trim() });
    } else if (!isLast) {
      turnTo(index + 1);
    } else {
      const open = questions.findIndex((candidate) => !isAnswered(candidate));
      if (open === -1) send({ decision: 'answer', answers: entries.answers() });
      else turnTo(open);
    }
  }

  function decline(): void {
    const note = isPermission && ownText.trim();
    send({ decision: 'deny', ...(note && { answer: note }) });
  }

  const allowForTask = () => send({ decision: 'allow', scope: 'session' });

  /** Keys that come here while nothing has the focus. Returns whether they mean something. */
  function onKey(key: ApprovalKey, digit?: number): boolean {
    if (key === 'Escape') {
      decline();
    } else if (isPermission) {
      const action = { Enter: submit, 1: submit, 2: allowForTask, 3: decline }[key as '1'];
      action?.();
      return action !== undefined;
    } else if (digit === undefined) {
      submit();
      return canSubmit;
    } else {
      const option = question.options[digit - 1];
      if (option) choose(question, option.label);
      return option !== undefined;
    }
    return true;
  }

  const latest = useLatest({ isIdle, onKey });
  useEffect(
    () =>
      registerApprovalKeys({
        element: () => box.current,
        isActive: () => !latest.current.isIdle,
        onKey: (...key) => latest.current.onKey(...key),
      }),
    [box, latest],
  );

  return {
    model,
    entries,
    /** The answer in the user's own words, to the question in view. */
    ownText,
    given,
    error,
    isClosed,
    hold,
    canSubmit,
    isLast,
    turnTo,
    submit,
    decline,
    allowForTask,
  };
}

export type DockAsk = ReturnType<typeof useDockAsk>;
