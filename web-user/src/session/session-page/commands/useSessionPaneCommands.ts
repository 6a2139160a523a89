import type { TextPair } from '@qd/core/text.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import type { RefObject } from 'react';
import { useNavigate } from 'react-router';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useShortcut, type ShortcutId } from '#app/shortcuts/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { translate } from '#kit/text/language.ts';
import { isEscapeAgain } from '#kit/ui/index.ts';
import { areApprovalKeysQuiet, isHalfAnswered } from '../../approvals/index.ts';
import type { TimelineHandle } from '../../timeline/index.ts';
import { lastEditableUserRow, lastReplyText, lastRunLog } from './commandRows.ts';
import { paneCommandTexts as texts } from './paneCommandTexts.ts';
import { pressInRow } from './pressInRow.ts';
import { useServerButtons } from './useServerButtons.ts';

/** What the page lends its commands. A function that is missing means that there is no such command. */
export interface PaneCommandInputs {
  /** The session isn't loaded, or the user works in another pane. */
  off: boolean;
  /** The session's rows at this moment. */
  rows: () => readonly TimelineRow[];
  timeline: RefObject<TimelineHandle | null>;
  showToast: (text: string) => void;
  /** Sent messages can be edited. */
  canEdit: boolean;
  /** A turn runs or is about to. */
  running: boolean;
  stop: () => void;
  /** The whole chat as Markdown. It may have to be loaded first. */
  markdown?: () => string | Promise<string>;
  /** Forks from the last reply. */
  forkLast?: () => void;
  /** The chat whose agent began this one. */
  parentId?: string;
  // Open or close the sides of the right panel.
  files?: () => void;
  changes?: () => void;
  preview?: () => void;
  server?: () => void;
  sideChat?: () => void;
}

/** The keyboard commands of the session that the page shows. */
export function useSessionPaneCommands(inputs: PaneCommandInputs): void {
  const { off, rows, timeline, showToast, canEdit, running, stop } = inputs;
  const { markdown, forkLast, parentId, server } = inputs;
  const { clipboard } = usePlatform();
  const navigate = useNavigate();
  const pressOnServer = useServerButtons();

  async function copy(text: string | Promise<string>, done: TextPair): Promise<void> {
    const result = await clipboard.writeText(text).then(
      () => done,
      () => texts.copyFailed,
    );
    showToast(translate(result));
  }

  const useCommand = (id: ShortcutId, run: (() => void) | false | undefined, when?: When) =>
    useShortcut(id, !off && run ? { run: () => run(), when } : null);

  useCommand('files', inputs.files);
  useCommand('changes', inputs.changes);
  useCommand('preview', inputs.preview);
  useCommand('computer', server);
  useCommand('sideChat', inputs.sideChat);
  // Escape may have denied a request or closed a menu just now, and is pressed once more. And it ends no
  // request in which something is written.
  useCommand(
    'stop',
    running && stop,
    (event) =>
      !event || !(areApprovalKeysQuiet() || isEscapeAgain(event) || isHalfAnswered(event.target)),
  );
  useCommand('parent', parentId !== undefined && (() => void navigate(`/sessions/${parentId}`)));
  useCommand('forkHere', forkLast);
  useCommand('forkSame', forkLast);
  useCommand('takeOver', server && (() => pressOnServer('take', server)));
  useCommand('computerFull', server && (() => pressOnServer('full', server)));

  useCommand('copyMd', markdown && (() => void copy(markdown(), texts.copiedMd)));
  useCommand(
    'copyReply',
    () => void copy(lastReplyText(rows()), commonWords.copied),
    () => lastReplyText(rows()) !== '',
  );

  useCommand(
    'runLog',
    () => {
      const rowKey = lastRunLog(rows())?.key;
      if (rowKey === undefined) return;
      pressInRow(timeline.current, {
        rowKey,
        controls: ['button[aria-expanded]'],
        align: 'center',
      });
    },
    () => lastRunLog(rows()) !== undefined,
  );
  useCommand(
    'editLast',
    canEdit &&
      (() => {
        const rowKey = lastEditableUserRow(rows())?.key;
        if (rowKey === undefined) return;
        const controls = ['textarea', '[data-act="edit"]'];
        pressInRow(timeline.current, { rowKey, controls, align: 'end' });
      }),
    // The key moves the caret while there is text.
    (event) =>
      event?.target instanceof HTMLTextAreaElement &&
      event.target.value === '' &&
      lastEditableUserRow(rows()) !== undefined,
  );
}

type When = (event?: KeyboardEvent) => boolean;
