import type { Session } from '@qd/contracts/session.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { setLocalExecHint } from '@qd/core/stores/sessions.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useThisDeviceId } from '#app/platformHooks.ts';
import {
  isOfflineUntilMessage,
  isPausedOffline,
  OFFLINE_UNTIL_MESSAGE,
} from '#app/sessions/index.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useStore } from '#app/useStore.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { machineSettingsOpener } from '../../machines/machineSettingsOpener.ts';
import { loadProjectName, thisProjectText } from '../../projectName.ts';
import { execLinksOf } from '../execLinks.ts';
import { isRefusedHere } from '../execViews.ts';
import { actionFailedText, linkReasonText, linkTexts } from '../linkTexts.ts';
import { prepareLink, prepareNeed } from '../prepareLink.ts';
import { askExecAuth, reconnectLink } from '../reconnectLink.tsx';
import { usesLocalExecLink } from '../usesLocalExecLink.ts';
import { chooseCard, type ConnectionCard } from './chooseCard.ts';
import { ConnectionNotice, type ConnectionNoticeProps } from './ConnectionNotice.tsx';
import { offlineDurationText } from './offlineDurationText.ts';
import { pausedSeconds } from './recovery.ts';
import { watchHelperOutage, type HelperOutage } from './watchHelperOutage.ts';
import { watchLink, type LinkHistory } from './watchLink.ts';

const texts = {
  crashed: {
    zh: '本机服务多次意外退出，已停止自动重启',
    en: 'The local service quit unexpectedly several times. Automatic restart stopped',
  },
  restart: { zh: '重启', en: 'Restart' },
  restarting: {
    zh: '本机连接中断，正在重新启动本机服务…',
    en: 'Lost connection to this computer. Restarting the local service…',
  },
  continues: {
    zh: '恢复后这一轮会自动继续',
    en: 'This turn continues automatically once it recovers',
  },
  needsFolder: {
    zh: '这台电脑上还没关联「{name}」的文件夹',
    en: 'No folder is linked to “{name}” on this computer yet',
  },
  continuesThen: {
    zh: '关联后这一轮会自动继续',
    en: 'This turn continues automatically once a folder is linked',
  },
  resumed: {
    zh: '本机已重新连接，已自动继续',
    en: 'This computer reconnected. Work resumed automatically.',
  },
  wasAway: {
    zh: '本机断开约 {d}后重新连接',
    en: 'This computer reconnected after about {d} offline',
  },
  resumedDetail: {
    zh: '从上次中断的地方继续。已经完成的操作不会重复执行。',
    en: 'Continuing from where it was interrupted. Completed operations will not run again.',
  },
  reconnecting: { zh: '正在重新连接本机…', en: 'Reconnecting to this computer…' },
  disconnected: { zh: '本机已断开', en: 'This computer disconnected.' },
  paused: {
    zh: '本机已断开，这一轮已暂停',
    en: 'This computer disconnected. This turn is paused.',
  },
  worked: { zh: '已暂停 · 处理了 {n} 秒', en: 'Paused · worked for {n}s' },
} satisfies Record<string, TextPair>;

export interface RunConnectionCardProps {
  session: Session;
  helper: HelperPort;
}

/** What has become of a session's link to this computer, and the way out. */
export function RunConnectionCard(props: RunConnectionCardProps) {
  return usesLocalExecLink(props.session) && <LinkCard {...props} />;
}

function LinkCard({ session, helper }: RunConnectionCardProps) {
  const app = useAppServices();
  const { session_id: sessionId } = session;
  const { link, isDownLong, awayMs } = useLinkHistory(helper, sessionId);
  const outage = useHelperOutage(helper);
  const isUnlinked = link?.state !== 'connected' && link?.state !== 'connecting';
  const folder = useFolderNeed(helper, sessionId, isPausedOffline(session) && isUnlinked);
  const deviceId = useThisDeviceId();
  const [isBusy, setIsBusy] = useState(false);
  const [message, setMessage] = useState<TextPair>();

  async function run(name: TextPair, act: () => Promise<TextPair | undefined>): Promise<void> {
    setIsBusy(true);
    setMessage(undefined);
    try {
      setMessage(await act());
    } catch (error) {
      setMessage(actionFailedText(name, error));
    }
    setIsBusy(false);
    void folder.reload();
    void execLinksOf(helper).reload();
  }
  const reconnect = () =>
    run(commonWords.reconnect, async () => {
      const outcome = await reconnectLink(app, { helper, task: session, view: link });
      return outcome === 'pending' ? linkTexts.notReady : undefined;
    });
  const linkFolder = () =>
    run(linkTexts.linkFolder, async () => {
      const prepared = folder.need?.prepared;
      if (prepared) await askExecAuth(app, { helper, task: session, prepared });
      return undefined;
    });

  const card = chooseCard({
    session,
    link,
    isDownLong,
    awayMs,
    outage,
    needsFolder: folder.need === undefined ? undefined : folder.need !== null,
    isHere: deviceId !== null && session.exec_device_id === deviceId,
    isBusy,
  });
  const worked = useWorkedText(sessionId, card);
  const untilMessage = isOfflineUntilMessage(session) ? OFFLINE_UNTIL_MESSAGE : undefined;
  const continues = untilMessage ?? texts.continues;
  if (!card) return null;

  switch (card.kind) {
    case 'crashed':
      return (
        <ConnectionNotice
          text={texts.crashed}
          action={{
            label: texts.restart,
            onClick: () => {
              helper.restart().catch(() => {
                // The notice stays, and with it the way to try again.
              });
            },
          }}
          meta={continues}
        />
      );
    case 'restarting':
      return <ConnectionNotice look="busy" text={texts.restarting} meta={continues} />;
    case 'needsFolder': {
      const canLink = app.platform.files.pickFolder && folder.need?.prepared.projectId;
      return (
        <ConnectionNotice
          text={formatPair(texts.needsFolder, { name: folder.need?.name ?? thisProjectText })}
          action={
            canLink
              ? { label: linkTexts.linkFolder, onClick: () => void linkFolder(), isBusy }
              : undefined
          }
          meta={message ?? untilMessage ?? texts.continuesThen}
        />
      );
    }
    case 'resumed':
      return (
        <ConnectionNotice
          look="calm"
          text={texts.resumed}
          meta={formatPair(texts.wasAway, { d: offlineDurationText(card.awayMs) })}
          detail={texts.resumedDetail}
        />
      );
    case 'disconnected': {
      if (isBusy) return <ConnectionNotice look="busy" text={texts.reconnecting} />;
      const openMachines = machineSettingsOpener(app, session.exec_machine_id);
      let action: ConnectionNoticeProps['action'] = {
        label: commonWords.reconnect,
        onClick: () => void reconnect(),
      };
      if (card.reason === 'need_subscription') action = undefined;
      if (isRefusedHere(card.reason)) {
        action = openMachines && { label: linkTexts.manage, onClick: openMachines };
      }
      const reason = linkReasonText(card.reason);
      const meta = { continues, worked: worked ?? reason, reason }[card.meta];
      const text = isPausedOffline(session) ? texts.paused : texts.disconnected;
      return <ConnectionNotice text={text} action={action} meta={message ?? meta} />;
    }
  }
}

const NOTHING_KNOWN: LinkHistory = { link: undefined, isDownLong: false, awayMs: undefined };

function useLinkHistory(helper: HelperPort, sessionId: string): LinkHistory {
  const { stores } = useAppServices();
  const [history, setHistory] = useState(NOTHING_KNOWN);
  useEffect(
    () => watchLink({ helper, sessionId, stores, onChange: setHistory }),
    [helper, sessionId, stores],
  );
  return history;
}

function useHelperOutage(helper: HelperPort): HelperOutage {
  const [outage, setOutage] = useState<HelperOutage>();
  useEffect(() => watchHelperOutage(helper, setOutage), [helper]);
  return outage;
}

/** Whether the session's project lacks a folder here, which its own composer says too. */
function useFolderNeed(helper: HelperPort, sessionId: string, isAsked: boolean) {
  const { api, stores } = useAppServices();
  const { data, reload } = useAsyncData(async () => {
    if (!isAsked) return undefined;
    const prepared = await prepareLink(helper, sessionId).catch(() => null);
    if (!prepared || prepareNeed(prepared) !== 'folder') return null;
    return { prepared, name: await loadProjectName(api, prepared.projectId) };
  }, [helper, sessionId, isAsked, api]);
  const need = isAsked ? data : undefined;
  const hasNeed = Boolean(need);

  useEffect(() => {
    if (!hasNeed) return undefined;
    setLocalExecHint(stores.sessions, sessionId, 'need_folder');
    return () => setLocalExecHint(stores.sessions, sessionId, undefined);
  }, [hasNeed, stores, sessionId]);
  return { need, reload };
}

/** Read only while it is shown: rows change with every word of the agent. */
function useWorkedText(sessionId: string, card: ConnectionCard | undefined): TextPair | undefined {
  const isShown = card?.kind === 'disconnected' && card.meta === 'worked';
  const { rows } = useAppServices().stores;
  const seconds = useStore(rows, (state) =>
    isShown ? pausedSeconds(selectRows(sessionId)(state)) : undefined,
  );
  return seconds === undefined ? undefined : formatPair(texts.worked, { n: seconds });
}
