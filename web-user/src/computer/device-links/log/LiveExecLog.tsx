/*
 * Shows the links of this computer live and lets the user stop, disconnect or reconnect them. The
 * links are narrowed to one session or kept whole, then merged into the single view that the log
 * displays, while the actions work on the separate links. Each action goes through `run`, which
 * shares one busy flag and one error among them and reloads the links afterwards.
 */
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { execLinksOf, useExecLinks } from '../execLinks.ts';
import { isEndedHere, mergeLocalExecViews } from '../execViews.ts';
import { actionFailedText, linkStateText, linkTexts } from '../linkTexts.ts';
import { reconnectLink } from '../reconnectLink.tsx';
import { ExecLogView, type ExecLogFacts } from './ExecLogView.tsx';
import { LogButtons, logButtonTexts } from './LogButtons.tsx';

const texts = {
  reconnect: { zh: '重连', en: 'Reconnect' },
  connected: { zh: '已连接，不需要重连', en: 'Connected — no need to reconnect' },
  ended: {
    zh: '你断开的任务，请在它们各自的执行记录里重连',
    en: 'You disconnected these tasks. Reconnect each in its own execution log',
  },
} satisfies Record<string, TextPair>;

/** Why nothing can be connected until the user changes what this computer allows. */
const refusals: Readonly<Record<string, TextPair>> = {
  exec_disabled: {
    zh: '这台电脑没有开启「允许执行」，请在「机器与授权」里开启后再连接。',
    en: 'Execution isn’t allowed on this computer. Turn on Allow execution in Machines & access, then connect again.',
  },
  outside_scope: {
    zh: '项目不在这台电脑的「指定目录」里，请在「机器与授权」里添加它的文件夹。',
    en: 'The project is outside this computer’s selected folders. Add its folder in Machines & access.',
  },
};

/** What this computer does for one session or for all, as it happens. */
export function LiveExecLog(props: ExecLogFacts & { helper: HelperPort }) {
  const { machine, policy, sessionId, helper, onClose } = props;
  const app = useAppServices();
  // Undefined until the links are known. That is kept apart from an empty list, so that the log
  // can say it is loading.
  const all = useExecLinks(helper, (views) => views);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<TextPair>();

  const views = useMemo(
    () => all?.filter((view) => sessionId === undefined || view.sessionId === sessionId) ?? [],
    [all, sessionId],
  );
  const view = useMemo(() => mergeLocalExecViews(views), [views]);
  // Stopping goes only to links with something to stop; when there are none, the button gets no
  // action.
  const withProcesses = views.filter(({ running, background }) => running + background > 0);
  const connected = views.filter(({ state }) => state === 'connected');
  // The log of all leaves alone what the user has ended.
  const wanted = sessionId === undefined ? views.filter((one) => !isEndedHere(one)) : views;
  // Comparing the lengths is enough, because a connected link is never an ended one and so is
  // always among the wanted. With two connected links and one revoked, the log of all has 2 of 2
  // and counts as connected.
  const isAllConnected = wanted.length > 0 && connected.length === wanted.length;
  // Can be true only in the log of all: for a single session `wanted` is the same list as `views`.
  const isAllEnded = views.length > 0 && wanted.length === 0;
  // The merged state is the best one, so a refusal shows only when every link is stopped. One link
  // that is offline or connected hides it.
  const refusal =
    view?.state === 'stopped' ? lookUp(refusals, view.reason ?? undefined) : undefined;

  // An action may fail in two ways: by throwing, which is worded with the action's name, or by
  // returning a text, which is shown as it is. Undefined means success and leaves the error empty.
  async function run(name: TextPair, act: () => Promise<TextPair | undefined>): Promise<void> {
    setIsBusy(true);
    setError(undefined);
    try {
      setError(await act());
    } catch (failure) {
      setError(actionFailedText(name, failure));
    }
    setIsBusy(false);
    // Runs after a failure too, since some of the requests may have gone through. Nothing waits
    // for it, so the buttons are free before the new links arrive.
    void execLinksOf(helper).reload();
  }
  const stop = () =>
    run(logButtonTexts.stop, async () => {
      // The requests go out together and the first failure ends the wait, but it doesn't call back
      // the others.
      await Promise.all(
        withProcesses.map(({ sessionId: session_id }) =>
          helper.request('local_exec.cancel', { session_id, kill_background: true }),
        ),
      );
      return undefined;
    });
  const disconnect = () =>
    run(commonWords.disconnect, async () => {
      await Promise.all(
        connected.map(({ sessionId: session_id }) =>
          helper.request('local_exec.revoke', { session_id }),
        ),
      );
      return undefined;
    });
  const reconnect = () =>
    run(texts.reconnect, async () => {
      if (sessionId === undefined) {
        // Without a session the program gets one request that names none, in contrast to the loops
        // above.
        await helper.request('local_exec.reconnect');
        return undefined;
      }
      const known = app.stores.sessions.getState().byId.get(sessionId);
      // The order of the spread matters: the machine id is a fallback that a known session may
      // override, while the session id always comes from the props. A session that the store
      // doesn't have adds nothing.
      const task = { exec_machine_id: machine.machine_id, ...known, session_id: sessionId };
      const outcome = await reconnectLink(app, { helper, task, view });
      // With this outcome the log closes itself. 'pending' keeps it open with a text that asks the
      // user to try again shortly.
      if (outcome === 'machines') onClose();
      return outcome === 'pending' ? linkTexts.notReady : undefined;
    });

  // The last step turns false into undefined, which the tip of the button expects.
  const noNeed = (isAllConnected && texts.connected) || (isAllEnded && texts.ended) || undefined;
  // A link that is already connecting gets no second attempt, though no tip explains it.
  const canReconnect = !noNeed && !refusal && view?.state !== 'connecting';
  return (
    <ExecLogView
      machine={machine}
      state={view ? linkStateText(view.state, view.reason) : commonWords.disconnected}
      scope={policy?.exec_scope ?? view?.scope}
      note={refusal}
      errors={[error]}
      processes={(view?.running ?? 0) + (view?.background ?? 0)}
      requests={all === undefined ? undefined : (view?.requests ?? [])}
      footer={
        <LogButtons
          isBusy={isBusy}
          isConnected={isAllConnected}
          onStop={withProcesses.length > 0 ? stop : undefined}
          onDisconnect={connected.length > 0 ? disconnect : undefined}
          onReconnect={canReconnect ? reconnect : undefined}
          reconnectTip={refusal ?? noNeed}
        />
      }
      onClose={onClose}
    />
  );
}
