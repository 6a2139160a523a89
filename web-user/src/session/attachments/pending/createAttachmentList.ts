/*
 * Keeps the files that wait for the next message in a store and takes them through conversion and
 * upload to done or failed. Admitted files are appended first; then their thumbnail and upload
 * start, and a picture that needs conversion joins that path once its JPEG is there. Entries can
 * vanish during an await, so async steps look the entry up again or check their abort signal
 * before they write. Sending marks entries as on their way, which decides who frees their
 * thumbnails. Where the settings offer no upload, files count as done at once and are handed over
 * as they are.
 */
import type { Attachment } from '@qd/contracts/events.ts';
import { createStore, withEntry, withoutEntry, type Store } from '@qd/core/stores/store.ts';
import type { StagedFile } from '#app/tasks/index.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { translate } from '#kit/text/language.ts';
import { MESSAGE_MAX_BYTES, noRoomText, sizeProblem } from '../attachmentLimits.ts';
import type { AttachmentPolicy, AttachmentSettings } from '../attachmentSettings.ts';
import { attachmentTexts as texts } from '../attachmentTexts.ts';
import { rememberUrl } from '../../timeline/index.ts';
import { sharedThumbnailer } from '../thumbnails/createThumbnailer.ts';
import { admitAttachments, fitAttachments, joinNotices, messageBytes } from './admission.ts';
import { formatOf, isConvertibleImage, jpegFile } from './conversion.ts';
import type { PendingAttachment } from './pendingAttachment.ts';

/** What the composer's page allows at this moment. */
export interface AttachmentHost {
  /**
   * Without settings, or with settings that have no upload, the list stages its files.
   */
  settings: AttachmentSettings | undefined;
  policy: AttachmentPolicy;
}

/** Shows a text in place of the last one, or takes that away. */
export type SetNotice = (notice: string | null) => void;

/** The part of a message that isn't text. */
export interface ReadyAttachments {
  /**
   * At most one of the two lists is filled: this one stays empty while files are staged, and the
   * other once there is an upload.
   */
  attachments: readonly Attachment[];
  /** Files of a task that has no session yet. */
  staged: readonly StagedFile[];
}

/** How far each upload is, from 0 to 1, by the entry's id. Kept apart: it changes all the time. */
export type UploadProgress = Store<{ byId: Readonly<Record<string, number>> }>;

/** The files that wait to go with the next message. */
export interface AttachmentList extends Pick<
  Store<{ entries: readonly PendingAttachment[] }>,
  'getState' | 'subscribe'
> {
  progress: UploadProgress;
  add: (files: readonly File[], setNotice: SetNotice) => void;
  retry: (id: number, setNotice: SetNotice) => void;
  remove: (id: number) => void;
  ready: () => ReadyAttachments;
  /** What is ready goes to the page. Returns what to tell the outcome. */
  send: () => (isSent: boolean) => void;
  /** Returns the end, which drops everything unless the list is opened again at once. */
  open: () => () => void;
}

export function createAttachmentList(host: () => AttachmentHost): AttachmentList {
  const store = createStore<{ entries: readonly PendingAttachment[] }>({ entries: [] });
  const progress: UploadProgress = createStore({ byId: {} });
  // Holds the controller of an upload from its start until it ends or is dropped, by the entry's
  // id.
  const uploads = new Map<number, AbortController>();
  /** Entries whose message is on its way. It shows their thumbnails, even when they leave the list. */
  const sending = new Set<number>();
  // Grows and is never set back, so a late result for a dropped entry can't land on a newer one.
  let lastId = 0;
  let isOpen = false;

  const entries = () => store.getState().entries;
  const find = (id: number) => entries().find((entry) => entry.id === id);
  // Asks the host anew each time, since a session may appear while files are waiting.
  const isStaged = () => host().settings?.upload === undefined;
  const thumbnailer = () => host().settings?.thumbnailer ?? sharedThumbnailer();

  // An id that has left the list changes no entry.
  function update(id: number, fields: Partial<PendingAttachment>): void {
    const next = entries().map((entry) => (entry.id === id ? { ...entry, ...fields } : entry));
    store.setState({ entries: next });
  }

  function append(items: readonly Omit<PendingAttachment, 'id' | 'previewUrl'>[]) {
    const added = items.map((item): PendingAttachment => {
      lastId += 1;
      return { id: lastId, previewUrl: '', ...item };
    });
    store.setState({ entries: [...entries(), ...added] });
    return added;
  }

  // Takes the entries out before it aborts their uploads. A thumbnail is revoked here unless a
  // message shows it; for an entry that is being sent, the outcome decides later.
  function drop(dropped: readonly PendingAttachment[], isShownElsewhere = false): void {
    const ids = new Set(dropped.map(({ id }) => id));
    store.setState({ entries: entries().filter(({ id }) => !ids.has(id)) });
    for (const { id, previewUrl } of dropped) {
      endUpload(id)?.abort();
      if (!isShownElsewhere && !sending.has(id)) revoke(previewUrl);
    }
  }

  // Forgets the upload and its progress but doesn't abort it. A caller that wants it stopped
  // aborts what it gets back; one that comes after the end ignores it.
  function endUpload(id: number): AbortController | undefined {
    const upload = uploads.get(id);
    uploads.delete(id);
    progress.setState(({ byId }) => ({ byId: withoutEntry(byId, String(id)) }));
    return upload;
  }

  /** The entry's file is there: shows it, and brings it to the session. */
  function begin({ id, file, kind }: Pick<PendingAttachment, 'id' | 'file' | 'kind'>): void {
    if (kind === 'image') void showThumbnail(id, file);
    if (!isStaged()) void upload(id);
  }

  async function showThumbnail(id: number, file: File): Promise<void> {
    const previewUrl = await thumbnailer().thumb(file);
    // A thumbnail that arrives after its entry has gone has no owner, so its URL is freed at once.
    if (find(id)) update(id, { previewUrl });
    else revoke(previewUrl);
  }

  async function upload(id: number): Promise<void> {
    const { settings, policy } = host();
    const entry = find(id);
    if (!settings?.upload || !entry) return;
    // A run that is still going is stopped before its successor starts, so one entry has one live
    // upload.
    endUpload(id)?.abort();
    const controller = new AbortController();
    const { signal } = controller;
    uploads.set(id, controller);
    // Clears what an earlier run left behind: the error, and the mark that makes a local file
    // count by its size.
    update(id, { status: 'uploading', error: undefined, isCopied: false });

    // Worked out when the upload asks, not when it starts, so files that began copying in the
    // meantime are counted. The entry leaves itself out.
    const others = () => entries().filter((other) => other.id !== id);
    let result: Partial<PendingAttachment>;
    try {
      const attachment = await settings.upload(entry.file, {
        signal,
        onProgress(ratio) {
          if (signal.aborted) return;
          progress.setState(({ byId }) => ({ byId: withEntry(byId, String(id), ratio) }));
        },
        onCopying: () => signal.aborted || update(id, { isCopied: true }),
        copyRoom: () => MESSAGE_MAX_BYTES - messageBytes(others(), policy),
      });
      result = { status: 'done', attachment };
    } catch (error) {
      // Something thrown that isn't an Error, or has an empty message, gets the general text.
      const hasReason = error instanceof Error && error.message !== '';
      const reason = hasReason ? uiErrorText(error) : translate(texts.uploadFailed);
      result = { status: 'failed', error: reason };
    }
    // Covers both outcomes, so an abort that ends in a rejection doesn't show as a failure. It
    // must stand before the cleanup: a replaced run would otherwise remove the controller and the
    // progress of its successor.
    if (signal.aborted) return;
    endUpload(id);
    update(id, result);
  }

  async function convert(id: number, source: File, setNotice: SetNotice): Promise<void> {
    update(id, { status: 'converting', error: undefined });
    const jpeg = await thumbnailer().convert?.(source);
    if (!find(id)) return;
    if (!jpeg) {
      // The source stays on the entry, which lets a retry convert it again.
      update(id, { status: 'failed', error: translate(texts.cannotConvert) });
      return;
    }

    const file = jpegFile(jpeg, source);
    const others = entries().filter((entry) => entry.id !== id);
    // The JPEG's size is known only now and may exceed that of the picked picture, so the room is
    // measured again. Landing exactly on the limit is allowed.
    const hasRoom = messageBytes(others, host().policy) + file.size <= MESSAGE_MAX_BYTES;
    const problem = sizeProblem(file) ?? (hasRoom ? undefined : noRoomText(file.name));
    if (problem) {
      remove(id);
      setNotice(translate(problem));
      return;
    }
    const convertedFrom = formatOf(source);
    // Without a source, a later retry uploads the JPEG instead of converting again. Done is final
    // for a staged file; otherwise the upload begun below sets it to uploading before its first
    // await.
    update(id, { file, source: undefined, convertedFrom, status: 'done' });
    begin({ id, file, kind: 'image' });
  }

  function remove(id: number): void {
    drop(entries().filter((entry) => entry.id === id));
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    progress,

    add(files, setNotice) {
      const { policy } = host();
      if (!policy.on || files.length === 0) return;
      // When nothing can convert, pictures of such formats go through admission like the other
      // files.
      const canConvert = policy.images && thumbnailer().convert !== undefined;
      const { pictures = [], others = [] } = Object.groupBy(files, (file) =>
        canConvert && isConvertibleImage(file) ? 'pictures' : 'others',
      );

      const status = isStaged() ? 'done' : 'uploading';
      const admitted = admitAttachments(entries(), others, policy);
      // The entries must be in the store before they begin, because the upload finds its file by
      // id and gives up when the id isn't listed.
      for (const entry of append(admitted.accepted.map((item) => ({ ...item, status })))) {
        begin(entry);
      }
      // Reads the entries again, so the files just appended count against the room left for
      // pictures.
      const converting = fitAttachments(
        entries(),
        pictures.map(
          (file) => ({ file, source: file, kind: 'image', status: 'converting' }) as const,
        ),
        policy,
      );
      // Comes before the conversions start, so a notice from one of them replaces this one and
      // isn't wiped by it.
      setNotice(joinNotices([admitted.notice, converting.notice]));
      for (const { id, file } of append(converting.accepted)) void convert(id, file, setNotice);
    },

    retry(id, setNotice) {
      // A source is there until a conversion has succeeded, so its presence tells which step to
      // repeat.
      const source = find(id)?.source;
      if (source) void convert(id, source, setNotice);
      else void upload(id);
    },
    remove,

    ready() {
      const done = entries().filter(({ status }) => status === 'done');
      if (isStaged()) {
        return {
          attachments: [],
          staged: done.map(({ file, previewUrl }) => ({ file, previewUrl })),
        };
      }
      return { attachments: done.flatMap(sentAttachment), staged: [] };
    },

    send() {
      // Fixed at the moment of sending: files that are added or finish later stay in the list
      // whatever the outcome.
      const sent = entries().filter(({ status }) => status === 'done');
      for (const { id, previewUrl, attachment } of sent) {
        sending.add(id);
        if (previewUrl && attachment?.ref) rememberUrl(attachment.ref, previewUrl);
      }
      return (isSent) => {
        for (const { id, previewUrl } of sent) {
          sending.delete(id);
          // After a failure, an entry still listed keeps its thumbnail. One removed in the
          // meantime was spared by the removal, so it is freed here.
          if (!isSent && !find(id)) revoke(previewUrl);
        }
        // The message now uses the thumbnails, so the entries go without revoking them.
        if (isSent) drop(sent, true);
      };
    },

    open() {
      isOpen = true;
      return () => {
        isOpen = false;
        // The wait of one microtask lets a close that is followed at once by another opening pass
        // without losing the files.
        queueMicrotask(() => {
          if (!isOpen) drop(entries());
        });
      };
    },
  };
}

/**
 * Gives an empty list for an entry without an upload's answer, which flatMap then leaves out.
 */
function sentAttachment({ attachment, previewUrl }: PendingAttachment): Attachment[] {
  if (!attachment) return [];
  return [previewUrl ? { ...attachment, previewUrl } : attachment];
}

function revoke(url: string): void {
  if (url) URL.revokeObjectURL(url);
}
