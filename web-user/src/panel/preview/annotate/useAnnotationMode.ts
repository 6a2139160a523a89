/*
 * Runs the picking of elements and the writing of notes for the previewed tabs of one session.
 * Frames register a sender per tab through the bridge and report whether their page can be
 * annotated. Effects then send them the mode and the marks of the draft, and what they answer goes
 * through one receiver, which opens, moves or asks for a note. What is typed and saved lies with
 * useOpenNote, the draft with the annotation store. A note asked for from outside is first brought
 * into view by useAskedNote, then takes the same focus request as a mark named by a page.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { useOptionalAppServices } from '#app/AppServicesProvider.tsx';
import { useShowToast } from '#app/shell/index.ts';
import { translate } from '#kit/text/language.ts';
import { useLatest } from '#kit/ui/index.ts';
import {
  annotatedPage,
  annotationMarksFor,
  createWindowLimit,
  localPreviewUrl,
  makePreviewShellMessage,
  MAX_ANNOTATIONS,
  previewStore,
  previewTexts,
  useAnnotationDraft,
  useAnnotationStore,
  type AnnotateMessage,
  type AnnotationBridge,
  type PreviewAnnotation,
  type PreviewRect,
  type PreviewSender,
  type PreviewTabs,
} from '../model/index.ts';
import { useOpenNote, type EditedNote } from './useOpenNote.ts';

export interface AnnotationMode {
  /** The user picks elements. */
  readonly on: boolean;
  readonly setOn: (on: boolean) => void;
  readonly canAnnotate: boolean;
  readonly editor: EditedNote | undefined;
  /** Keeps what is typed, until the user picks the element again. */
  readonly write: (text: string) => void;
  readonly discard: () => void;
  readonly save: (text: string) => void;
  readonly remove: () => void;
  /** Backs out one step: from the editor, else from the mode. False when there was none. */
  readonly escape: () => boolean;
  /** For the frames of the tabs. */
  readonly bridge: AnnotationBridge;
}

/** A note whose element a page has been asked for. */
interface Wanted {
  tabId: number;
  selector: string;
  noteId: string;
}

/** Lets the user write notes on the elements of the previewed pages. */
export function useAnnotationMode(
  sessionId: string,
  pv: PreviewTabs,
  leaveFullScreen: () => void,
): AnnotationMode {
  const { active, tabs } = pv;
  const annotationStore = useAnnotationStore();
  const { draft, editing } = useAnnotationDraft(sessionId);
  const bus = useOptionalAppServices()?.bus;
  const showToast = useLatest(useShowToast());
  /** The tab in which elements are picked. */
  const [pickingTab, setPickingTab] = useState<number>();
  // Each change makes a new map, so the effects below run again and a frame that registers late
  // still gets the mode and its marks.
  const [senders, setSenders] = useState<ReadonlyMap<number, PreviewSender>>(new Map());
  const [annotatable, setAnnotatable] = useState<ReadonlySet<number>>(new Set());
  // Holds one request at a time; a later one replaces it, and an answer about the earlier element
  // then no longer opens a note.
  const wanted = useRef<Wanted>(undefined);
  const [mayOpenWindow] = useState(createWindowLimit);

  const canAnnotate = annotatable.has(active);
  // Picking is bound to its tab: with pickingTab 2 and tab 3 active this is false, and the next
  // line forgets the 2, so coming back to tab 2 does not resume it.
  const on = pickingTab === active && canAnnotate;
  if (pickingTab !== undefined && !on) setPickingTab(undefined);

  const openNote = useOpenNote({
    sessionId,
    activeTab: active,
    track: (tabId, selector) =>
      senders.get(tabId)?.(makePreviewShellMessage('annotate_track', selector ? { selector } : {})),
  });

  // The other frames are told too, with on false, so a tab that goes out of view stops picking.
  useEffect(() => {
    for (const [tabId, send] of senders) {
      send(makePreviewShellMessage('annotate', { on: on && tabId === active }));
    }
  }, [senders, on, active]);
  useEffect(() => {
    for (const { id, cur } of tabs) {
      if (cur === null || !annotatable.has(id)) continue;
      const marks = annotationMarksFor(draft, cur);
      senders.get(id)?.(makePreviewShellMessage('annotate_marks', { marks }));
    }
  }, [senders, annotatable, tabs, draft]);

  // Only asks the page. The note opens in place() when the rectangle arrives, so the request is
  // stored before the message goes out.
  function focusNote({ id, selector }: PreviewAnnotation, tabId: number): void {
    wanted.current = { tabId, selector, noteId: id };
    senders.get(tabId)?.(makePreviewShellMessage('annotate_focus', { selector }));
  }
  const note = editing === null ? undefined : draft.find(({ id }) => id === editing);
  useAskedNote({
    sessionId,
    pv,
    note,
    // Both are needed, because useAskedNote drops its request before onReady runs: without a
    // sender the focus message would be lost.
    isReady: (tabId) => annotatable.has(tabId) && senders.has(tabId),
    onReady: focusNote,
    onGone: () => showToast.current(translate(previewTexts.elementGone)),
  });
  // An id that the draft does not hold reaches useAskedNote as no note at all, so it has to be
  // cleared here.
  useEffect(() => {
    if (editing !== null && !note) annotationStore.edit(sessionId, null);
  }, [annotationStore, sessionId, editing, note]);

  // With a note open while picking, the first call closes the note, the second ends picking and
  // the third returns false.
  function escape(): boolean {
    if (openNote.note) openNote.close();
    else if (on) setPickingTab(undefined);
    else return false;
    return true;
  }
  function tellFull(): void {
    showToast.current(translate(previewTexts.maxNotes, { n: MAX_ANNOTATIONS }));
  }

  function pick(tabId: number, port: number, picked: AnnotateMessage & { kind: 'annotate_pick' }) {
    if (!on) return;
    if (draft.length >= MAX_ANNOTATIONS) {
      tellFull();
      return;
    }
    const { selector, label, snippet, rect, pos, path } = picked;
    const url = localPreviewUrl(port, path);
    // The text is only a fallback: what is still kept for the same page and selector is shown
    // instead.
    openNote.open({ tabId, url, selector, label, snippet, rect, pos, text: '' });
  }
  function place(tabId: number, selector: string, rect: PreviewRect | undefined): void {
    const asked = wanted.current;
    if (asked?.tabId === tabId && asked.selector === selector) {
      // Cleared at once, so that the next rectangle of this element counts as a move and does not
      // open the note again.
      wanted.current = undefined;
      // Looked up anew, since the note may have left the draft while the page was answering.
      const found = draft.find(({ id }) => id === asked.noteId);
      if (!rect || !found) {
        showToast.current(translate(previewTexts.elementGone));
        return;
      }
      const { id: noteId, url, label, snippet, pos, text } = found;
      setPickingTab(tabId);
      openNote.open({ tabId, noteId, url, selector, label, snippet, rect, pos, text });
    } else if (rect) {
      openNote.move(selector, rect);
    }
  }
  const receive = useLatest((tabId: number, port: number, message: AnnotateMessage): void => {
    if (message.kind === 'open_window') {
      if (!mayOpenWindow()) return;
      const url = 'path' in message ? localPreviewUrl(port, message.path) : message.url;
      previewStore.open(sessionId, url);
      return;
    }
    if (message.kind === 'key') {
      if (!escape()) leaveFullScreen();
      return;
    }
    // Window requests and keys are handled above for whichever tab sent them; the rest counts only
    // from the tab in view.
    if (tabId !== active) return;
    switch (message.kind) {
      case 'annotate_pick':
        pick(tabId, port, message);
        break;
      case 'annotate_rect':
        place(tabId, message.selector, message.rect);
        break;
      default: {
        // Marks count from 1, so n 1 is draft[0]; a number outside the draft finds nothing and is
        // ignored.
        const marked = draft[message.n - 1];
        if (marked) focusNote(marked, tabId);
      }
    }
  });
  // Captures nothing of a single render: the setters work on the last value and events go through
  // receive.current, so frames can hold on to one bridge.
  const bridge = useMemo(
    (): AnnotationBridge => ({
      register: (tabId, send) => setSenders((last) => withEntry(last, tabId, send)),
      onAnnotatable: (tabId, isAnnotatable) =>
        setAnnotatable((last) => {
          // The same set lets React skip the update, and the marks are not sent again for nothing.
          if (last.has(tabId) === isAnnotatable) return last;
          const next = new Set(last);
          if (isAnnotatable) next.add(tabId);
          else next.delete(tabId);
          return next;
        }),
      onEvent: (tabId, port, message) => receive.current(tabId, port, message),
    }),
    [receive],
  );

  return {
    on,
    setOn: (isOn) => setPickingTab(isOn ? active : undefined),
    canAnnotate,
    editor: openNote.note,
    write: openNote.write,
    discard: openNote.discard,
    save(text) {
      // When there is no room the editor stays open with its text, and only the toast appears.
      if (!openNote.save(text)) return tellFull();
      // The note goes out with the next message. A page without a composer keeps the focus.
      bus?.call('composer.focus', { sessionId }).catch(() => undefined);
    },
    remove: openNote.remove,
    escape,
    bridge,
  };
}

interface AskedNoteOptions {
  sessionId: string;
  pv: PreviewTabs;
  /** The one that somebody outside the panel asks to edit. */
  note: PreviewAnnotation | undefined;
  isReady: (tabId: number) => boolean;
  onReady: (note: PreviewAnnotation, tabId: number) => void;
  /** Its page is there no more. */
  onGone: () => void;
}

/** Brings the page of the asked note to the front, step by step as the page opens. */
function useAskedNote({ sessionId, pv, note, isReady, onReady, onGone }: AskedNoteOptions): void {
  const annotationStore = useAnnotationStore();
  /** A page that leads elsewhere would otherwise be opened for ever. */
  const openedFor = useRef<string>(undefined);

  // After each render, since every step waits for something else.
  useEffect(() => {
    if (!note) {
      openedFor.current = undefined;
      return;
    }
    const showing = pv.tabs.filter(({ cur }) => cur !== null && annotatedPage(cur) === note.url);
    const tab = showing.find(({ id }) => id === note.tabId) ?? showing[0];
    // For a note that no tab shows, the first run remembers its id and opens the page; if a later
    // run still finds no tab, the request ends here.
    if (!tab && openedFor.current === note.id) {
      annotationStore.edit(sessionId, null);
      onGone();
    } else if (!tab) {
      openedFor.current = note.id;
      previewStore.open(sessionId, note.url);
    } else if (tab.id !== pv.active) {
      previewStore.selectTab(sessionId, tab.id);
    } else if (isReady(tab.id)) {
      // Cleared first, or the next render would find the note still asked for and request the
      // focus again.
      annotationStore.edit(sessionId, null);
      onReady(note, tab.id);
    }
  });
}

function withEntry<Key, Value>(
  map: ReadonlyMap<Key, Value>,
  key: Key,
  value: Value | null,
): ReadonlyMap<Key, Value> {
  // Null and a missing key count as the same, so removing an absent entry returns the very map and
  // causes no update.
  if ((map.get(key) ?? null) === value) return map;
  const next = new Map(map);
  if (value === null) next.delete(key);
  else next.set(key, value);
  return next;
}
