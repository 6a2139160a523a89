import type { Attachment } from '@qd/contracts/events.ts';
import { isRecord } from '@qd/core/json.ts';
import { cutText } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';
import type { PreviewMark, PreviewRect } from './previewShellMessages.ts';
import { previewTexts } from './previewTexts.ts';

/** A note on an element of a previewed page. It goes to the agent with the next message. */
export interface PreviewAnnotation {
  readonly id: string;
  /** The preview tab in which it was written. */
  readonly tabId?: number;
  /** Of the page: without fragment, and without what may sign somebody in. */
  readonly url: string;
  readonly selector: string;
  /** The element's short name. */
  readonly label?: string;
  /** The beginning of the element's text. */
  readonly snippet?: string;
  readonly text: string;
  /** The element's box in percent of the page. */
  readonly pos?: PreviewRect;
}

/** The notes for the next message. Their numbers are their places, from 1. */
export type AnnotationDraft = readonly PreviewAnnotation[];

/** A note as the service takes it. */
export type WireAnnotation = Pick<
  PreviewAnnotation,
  'url' | 'selector' | 'label' | 'snippet' | 'text' | 'pos'
>;

export const MAX_ANNOTATIONS = 50;
/** In UTF-16 units. Longer texts are cut. */
export const ANNOTATION_LIMITS = { url: 2048, selector: 512, label: 64, snippet: 200, text: 2000 };

const SECRET_PARAM =
  /token|key|sig|signature|auth|code|secret|passw|credential|session|ticket|jwt|bearer/i;

/** An address without what may sign somebody in. */
export function scrubPreviewUrl(url: string): string {
  const address = URL.parse(url.trim());
  if (!address) return url;
  address.username = '';
  address.password = '';
  for (const name of new Set(address.searchParams.keys())) {
    if (SECRET_PARAM.test(name)) address.searchParams.delete(name);
  }
  return address.href;
}

/** Null for a note without a text. */
export function sanitizeAnnotation(input: PreviewAnnotation): PreviewAnnotation | null {
  const { id, tabId, url, selector, label, snippet, pos } = input;
  const text = cutText(input.text.trim(), ANNOTATION_LIMITS.text);
  if (!text) return null;
  return {
    id,
    ...(tabId !== undefined && { tabId }),
    url: annotatedPage(url),
    selector: cutText(selector, ANNOTATION_LIMITS.selector),
    ...(label && { label: cutText(label, ANNOTATION_LIMITS.label) }),
    ...(snippet && { snippet: cutText(foldSpace(snippet), ANNOTATION_LIMITS.snippet) }),
    text,
    ...(pos && { pos: percentRect(pos) }),
  };
}

export function addAnnotation(
  draft: AnnotationDraft,
  input: PreviewAnnotation,
): AnnotationDraft | 'too_many' | 'empty' {
  if (draft.length >= MAX_ANNOTATIONS) return 'too_many';
  const note = sanitizeAnnotation(input);
  return note ? [...draft, note] : 'empty';
}

/** A note without a text is removed. */
export function updateAnnotationText(
  draft: AnnotationDraft,
  id: string,
  newText: string,
): AnnotationDraft {
  const text = cutText(newText.trim(), ANNOTATION_LIMITS.text);
  if (!text) return removeAnnotation(draft, id);
  const index = draft.findIndex((note) => note.id === id);
  const note = draft[index];
  return note && note.text !== text ? draft.with(index, { ...note, text }) : draft;
}

export function removeAnnotation(draft: AnnotationDraft, id: string): AnnotationDraft {
  const rest = draft.filter((note) => note.id !== id);
  return rest.length === draft.length ? draft : rest;
}

function annotationWire(note: PreviewAnnotation): WireAnnotation {
  const { url, selector, label, snippet, text, pos } = note;
  return {
    url,
    selector,
    ...(label && { label }),
    ...(snippet && { snippet }),
    text,
    ...(pos && { pos }),
  };
}

/** All notes as one attachment, under the reference that the composer gives it. */
export function buildAnnotationsAttachment(draft: AnnotationDraft, ref: string): Attachment | null {
  if (draft.length === 0) return null;
  return {
    kind: 'annotations',
    ref,
    name: annotationCountLabel(draft.length),
    annotations: draft.map(annotationWire),
  };
}

/** The notes of an attachment; none for other kinds. */
export function attachmentAnnotations({
  kind,
  annotations,
}: Pick<Attachment, 'kind' | 'annotations'>): WireAnnotation[] {
  return kind === 'annotations' && Array.isArray(annotations)
    ? annotations.filter(isWireAnnotation)
    : [];
}

/** In the language of the moment. */
function annotationCountLabel(n: number): string {
  return translate(previewTexts.annotations, { n });
}

/** The markers of one page. */
export function annotationMarksFor(draft: AnnotationDraft, url: string): PreviewMark[] {
  const page = annotatedPage(url);
  return draft.flatMap((note, index) =>
    note.url === page ? { n: index + 1, selector: note.selector } : [],
  );
}

/** Notes belong to the page, whatever place in it its fragment names. */
export function annotatedPage(url: string): string {
  return cutText(scrubPreviewUrl(url.replace(/#.*$/s, '')), ANNOTATION_LIMITS.url);
}

function foldSpace(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

function percentRect({ x, y, w, h }: PreviewRect): PreviewRect {
  const percent = (value: number) =>
    Number.isFinite(value) ? Math.round(Math.min(Math.max(value, 0), 100) * 10) / 10 : 0;
  return { x: percent(x), y: percent(y), w: percent(w), h: percent(h) };
}

function isWireAnnotation(note: unknown): note is WireAnnotation {
  return (
    isRecord(note) &&
    typeof note.url === 'string' &&
    typeof note.selector === 'string' &&
    typeof note.text === 'string'
  );
}
