import { use, useLayoutEffect, useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { CopyButton, Icon, IconButton } from '#kit/ui/index.ts';
import { EditContext, OpenKeysContext, UserContext } from '../rows/rowContexts.ts';
import type { RowOf, RowProps } from '../rows/rowRenderer.ts';
import { TimeStamp } from '../TimeStamp.tsx';
import { userRowTexts as texts } from '../userRowTexts.ts';
import { useWriteClipboard } from '../writeClipboard.ts';
import { MessageHeading } from './OwnMessage.tsx';
import { SendState } from './SendState.tsx';
import './user.css';
import { UserText } from './UserText.tsx';

/** What the user wrote and attached, or the page's editor in its place. */
export function UserMessage({ row }: RowProps<'user'>) {
  const edit = use(EditContext);
  const { sessionId = '', renderAttachments } = use(UserContext);
  const [isEditing, setIsEditing] = useEditing(row.key);
  const { box, open } = useOpenByHand(isEditing, setIsEditing);
  const attachments = row.attachments?.length ? renderAttachments?.(row) : undefined;
  const attachmentList = attachments && <div className="tl-me-atts">{attachments}</div>;

  if (isEditing && edit) {
    return (
      <div ref={box} className="tl-user tl-me">
        {attachmentList}
        {edit.renderEditor(row, () => setIsEditing(false))}
      </div>
    );
  }
  const canEdit = edit !== undefined && isEditableUserRow(row);
  return (
    <div className="tl-user tl-me" data-status={row.outbox}>
      <MessageHeading text={row.text} />
      {attachmentList}
      {row.text && <UserText text={row.text} id={`${sessionId}:${row.key}`} />}
      {row.text && (
        // Has its place from the start: what stands above doesn't move when the message arrives.
        <div className="tl-me-tools">
          {!row.outbox && <MessageTools row={row} onEdit={canEdit ? open : undefined} />}
        </div>
      )}
      <SendState row={row} />
    </div>
  );
}

/** Whether the user can take back a message and write another in its place. */
export function isEditableUserRow({ seq, outbox, autoResume, text }: RowOf<'user'>): boolean {
  return seq !== undefined && !outbox && !autoResume && text !== '';
}

interface MessageToolsProps extends RowProps<'user'> {
  onEdit: (() => void) | undefined;
}

function MessageTools({ row, onEdit }: MessageToolsProps) {
  const t = useT();
  const writeClipboard = useWriteClipboard();
  return (
    <>
      {row.edited && <span className="tl-me-tag qd-badge">{t(texts.edited)}</span>}
      <TimeStamp at={row.at} className="tl-me-time" />
      <CopyButton text={row.text} copy={writeClipboard} size="sm" className="tl-me-ib" />
      {onEdit && (
        <IconButton
          label={t(texts.edit)}
          icon={<Icon name="edit" size={15} />}
          size="sm"
          className="tl-me-ib"
          data-act="edit"
          onClick={onEdit}
        />
      )}
    </>
  );
}

/** The user's press leads into the editor. One that is only drawn again must not take the focus. */
function useOpenByHand(isEditing: boolean, setIsEditing: (isEditing: boolean) => void) {
  const box = useRef<HTMLDivElement>(null);
  const isPressed = useRef(false);
  useLayoutEffect(() => {
    if (isEditing && isPressed.current) box.current?.querySelector('textarea')?.focus();
    isPressed.current = false;
  }, [isEditing]);
  function open(): void {
    isPressed.current = true;
    setIsEditing(true);
  }
  return { box, open };
}

/** The list keeps a row that is being edited in the page, if there is a list. */
function useEditing(rowKey: string): [isEditing: boolean, set: (isEditing: boolean) => void] {
  const openKeys = use(OpenKeysContext);
  const own = useState(false);
  if (!openKeys) return own;
  return [openKeys.keys.includes(rowKey), (isEditing) => openKeys.set(rowKey, isEditing)];
}
