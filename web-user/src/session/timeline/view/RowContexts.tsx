import type { ReactNode } from 'react';
import {
  AnswerContext,
  EditContext,
  LiveRunContext,
  NotesContext,
  OpenKeysContext,
  PlanOwnerContext,
  PlusContext,
  RunFoldContext,
  StreamContext,
  SupersededContext,
  UserContext,
  UserTextClampContext,
  type AnswerContextValue,
  type ClampMeasurer,
  type EditEnv,
  type LiveRun,
  type NotesContextValue,
  type OpenKeys,
  type PlanOwner,
  type PlusEnv,
  type RunFold,
  type SupersededLoader,
  type UserContextValue,
} from '../rows/rowContexts.ts';
import type { StreamSource } from '../stream/streamSource.ts';

export interface RowContextsProps {
  fold: RunFold;
  stream: StreamSource;
  liveRun: LiveRun;
  planOwner: PlanOwner;
  answer: AnswerContextValue;
  edit: EditEnv | undefined;
  user: UserContextValue;
  openKeys: OpenKeys;
  superseded: SupersededLoader;
  notes: NotesContextValue;
  plus: PlusEnv;
  clamp: ClampMeasurer;
  children: ReactNode;
}

/** Tells all rows below it what they need to know. Each value stays the same object while it can. */
export function RowContexts({ children, ...values }: RowContextsProps) {
  return (
    <RunFoldContext value={values.fold}>
      <StreamContext value={values.stream}>
        <LiveRunContext value={values.liveRun}>
          <PlanOwnerContext value={values.planOwner}>
            <AnswerContext value={values.answer}>
              <EditContext value={values.edit}>
                <UserContext value={values.user}>
                  <OpenKeysContext value={values.openKeys}>
                    <SupersededContext value={values.superseded}>
                      <NotesContext value={values.notes}>
                        <PlusContext value={values.plus}>
                          <UserTextClampContext value={values.clamp}>
                            {children}
                          </UserTextClampContext>
                        </PlusContext>
                      </NotesContext>
                    </SupersededContext>
                  </OpenKeysContext>
                </UserContext>
              </EditContext>
            </AnswerContext>
          </PlanOwnerContext>
        </LiveRunContext>
      </StreamContext>
    </RunFoldContext>
  );
}
