/*
 * Draws the execution log of one machine from props alone, without loading or changing anything.
 * Both the live log and the stored one feed it, and each passes its own footer with the buttons it
 * can offer. Requests pass through one filter before they become rows, and the remaining texts
 * come from small lookup tables.
 */
import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Banner, classNames, Dialog, Icon } from '#kit/ui/index.ts';
import { isCloudVm } from '../../machines/machineRules.ts';
import { joinTexts } from '../../machines/placeTexts.ts';
import { runPlaceIcon } from '../../machines/runPlaces.ts';
import { isInstructionFileMiss, type ExecRequest } from '../execViews.ts';
import { execRequestStatusText } from './requestText.ts';
import '../deviceLinks.css';

const texts = {
  title: { zh: '执行记录', en: 'Execution log' },
  cloud: { zh: '云端工作区', en: 'Cloud workspace' },
  processes: { zh: '后台进程', en: 'Background processes' },
  loading: { zh: '正在读取…', en: 'Loading…' },
  none: { zh: '还没有执行记录。', en: 'No execution logs yet.' },
} satisfies Record<string, TextPair>;

const ENTIRE_COMPUTER: TextPair = { zh: '整台电脑', en: 'Entire computer' };
/**
 * Two scope names lead to the same words. A scope that isn't listed shows no scope at all.
 */
const scopes: Readonly<Record<string, TextPair>> = {
  project: { zh: '仅项目目录', en: 'Project folder only' },
  custom: { zh: '指定目录', en: 'Specific folders' },
  global: ENTIRE_COMPUTER,
  machine: ENTIRE_COMPUTER,
};

/**
 * Decides only the icon of a row: these operations get the terminal, all others the file.
 */
const SHELL_OPS: readonly string[] = ['exec', 'bash_output', 'kill_shell'];

export interface ExecLogViewProps {
  machine: Machine;
  state: TextPair;
  /** Where its tools may work. */
  scope: string | undefined;
  note?: TextPair;
  /**
   * Gaps are allowed and skipped, so a caller can pass `[error]` without checking it. The English
   * text serves as the React key, so two errors shown at once need different texts.
   */
  errors: readonly (TextPair | undefined)[];
  /**
   * A total that the caller has added up. It is shown even when it is 0.
   */
  processes: number;
  /** Oldest first; unset while they are read. */
  requests: readonly ExecRequest[] | undefined;
  footer: ReactNode;
  onClose: () => void;
}

/**
 * What both kinds of log need, whichever one is opened. Without `sessionId` the log covers all
 * sessions of the machine.
 */
export interface ExecLogFacts {
  machine: Machine;
  policy: MachinePolicy | undefined;
  sessionId?: string;
  onClose: () => void;
}

/** What a machine did for cloud agents, wherever that comes from. */
export function ExecLogView(props: ExecLogViewProps) {
  const { machine, state, scope, note, errors, processes, requests, footer, onClose } = props;
  const t = useT();
  const place = { mode: 'cloud', machineId: machine.machine_id } as const;
  // A cloud machine is named as a workspace whatever its scope says; the table applies only to
  // other machines.
  const scopeText = isCloudVm(machine) ? texts.cloud : lookUp(scopes, scope);
  // Missing requests and an empty list both give no rows, so the empty line below looks at
  // `requests` itself to tell loading from having no records. If every request was a hidden miss,
  // the log reads as empty.
  const rows = requests?.filter((request) => !isInstructionFileMiss(request)) ?? [];

  return (
    <Dialog
      title={t(texts.title)}
      className="xl"
      width={520}
      height={500}
      closable
      onClose={onClose}
      footer={footer}
    >
      <div className="xl-h">
        <Icon name={runPlaceIcon(place, [machine])} />
        <span>
          <b>{machine.name}</b>
          <small>{t(scopeText ? joinTexts([state, scopeText]) : state)}</small>
        </span>
      </div>
      {note && (
        <p className="dl-note">
          <Icon name="info" size={14} />
          {t(note)}
        </p>
      )}
      {errors.map(
        (error) =>
          error && (
            <Banner key={error.en} tone="danger">
              {t(error)}
            </Banner>
          ),
      )}
      <div className="xl-b">
        <span>{t(texts.processes)}</span>
        <span className="num">{processes}</span>
      </div>
      {rows.length > 0 ? (
        <div className="xl-l">
          <ul>
            {rows.map((request) => (
              <RequestRow key={request.requestId} request={request} />
            ))}
          </ul>
        </div>
      ) : (
        <p className="xl-e">{t(requests ? texts.none : texts.loading)}</p>
      )}
    </Dialog>
  );
}

function RequestRow({ request }: { request: ExecRequest }) {
  const t = useT();
  // The row shows a status in colour only for 'failed' and 'running'; any other status stays
  // plain.
  const { op, summary, status } = request;
  return (
    <li>
      <Icon name={SHELL_OPS.includes(op) ? 'terminal' : 'file'} size={14} />
      <code className="op">{op}</code>
      <code className="cut" title={summary}>
        {summary}
      </code>
      <span
        className={
          classNames(status === 'failed' && 'bad', status === 'running' && 'go') || undefined
        }
      >
        {t(execRequestStatusText(request))}
      </span>
    </li>
  );
}
