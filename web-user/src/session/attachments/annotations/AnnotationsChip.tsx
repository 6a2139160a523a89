import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type RefObject,
} from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  AnyText,
  closeByEscape,
  Icon,
  IconButton,
  placePopover,
  showInTopLayer,
} from '#kit/ui/index.ts';
import {
  previewTexts as texts,
  type PreviewAnnotation,
  type WireAnnotation,
} from '#panel/preview/model/index.ts';
import '../tray/tray.css';
import './annotations.css';

export interface AnnotationsChipProps {
  /** Those of a sent message have no ids. */
  notes: readonly (WireAnnotation & Partial<Pick<PreviewAnnotation, 'id'>>)[];
  /** Without these three the notes can only be read. */
  onEdit?: (id: string) => void;
  onRemove?: (id: string) => void;
  onClear?: () => void;
}

const CLOSE_DELAY_MS = 180;
/** Between the chip and its list, in pixels. */
const GAP = 8;

/** The notes on previewed pages as one chip. Pointed at, it lists them. */
export function AnnotationsChip({ notes, onEdit, onRemove, onClear }: AnnotationsChipProps) {
  const t = useT();
  const chip = useRef<HTMLDivElement>(null);
  const { isOpen, close, handlers } = useHoverOpen();
  if (notes.length === 0) return null;

  function clearByKey(event: KeyboardEvent): void {
    if (!onClear || (event.key !== 'Backspace' && event.key !== 'Delete')) return;
    event.preventDefault();
    onClear();
  }
  function edit(id: string): void {
    close();
    onEdit?.(id);
  }

  return (
    <div ref={chip} className="at an" {...handlers}>
      <button
        type="button"
        className="an-chip"
        aria-expanded={isOpen}
        aria-haspopup="dialog"
        onKeyDown={clearByKey}
      >
        <span className="at-th">
          <Icon name="annotation" />
        </span>
        <b>{t(texts.annotations, { n: notes.length })}</b>
      </button>
      {onClear && (
        <IconButton
          size="sm"
          icon={<Icon name="close" size={14} />}
          label={t(texts.removeAll)}
          onClick={onClear}
        />
      )}
      {isOpen && <NoteList chip={chip} notes={notes} onEdit={onEdit && edit} onRemove={onRemove} />}
    </div>
  );
}

interface NoteListProps extends Pick<AnnotationsChipProps, 'notes' | 'onEdit' | 'onRemove'> {
  chip: RefObject<HTMLElement | null>;
}

function NoteList({ chip, notes, onEdit, onRemove }: NoteListProps) {
  const t = useT();
  const list = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const box = list.current;
    const anchor = chip.current?.getBoundingClientRect();
    if (!box || !anchor) return;
    showInTopLayer(box);
    const size = { width: box.offsetWidth, height: box.offsetHeight };
    const viewport = { width: innerWidth, height: innerHeight };
    const placed = placePopover({ anchor, size, viewport, prefer: 'up', gap: GAP });
    const { left, side, maxHeight } = placed;
    // It stays beside the chip when notes are removed.
    const edge =
      side === 'up'
        ? { bottom: `${innerHeight - anchor.top + GAP}px` }
        : { top: `${anchor.bottom + GAP}px` };
    Object.assign(box.style, edge, {
      left: `${left}px`,
      maxHeight: maxHeight === undefined ? '' : `${maxHeight}px`,
    });
  }, [chip]);

  function remove(id: string): void {
    // The button that has the focus goes with its note.
    list.current?.focus();
    onRemove?.(id);
  }

  return (
    <div
      ref={list}
      className="qd-float an-list"
      role="dialog"
      tabIndex={-1}
      aria-label={t(texts.annotate)}
    >
      {notes.map(({ id, label, text, pos }, index) => {
        const n = index + 1;
        return (
          <div key={id ?? n} className="an-note">
            <span className="an-i">{n}</span>
            <AnnotationPosThumb pos={pos} />
            <code className="cut">{label || t(texts.element)}</code>
            {onEdit && id && (
              <IconButton
                size="sm"
                icon={<Icon name="edit" size={14} />}
                label={t(texts.editNoteN, { n })}
                data-tip={t(commonWords.edit)}
                onClick={() => onEdit(id)}
              />
            )}
            {onRemove && id && (
              <IconButton
                size="sm"
                icon={<Icon name="trash" size={14} />}
                label={t(texts.deleteNoteN, { n })}
                data-tip={t(commonWords.delete)}
                onClick={() => remove(id)}
              />
            )}
            <p>
              <AnyText>{text}</AnyText>
            </p>
          </div>
        );
      })}
    </div>
  );
}

/** Where on its page the element is. */
function AnnotationPosThumb({ pos }: Pick<WireAnnotation, 'pos'>) {
  const { x, y, w, h } = pos ?? { x: 10, y: 10, w: 40, h: 10 };
  const width = `${Math.max(w, 8)}%`;
  const height = `${Math.max(h, 8)}%`;
  return (
    <span className="an-pos" aria-hidden>
      {/* The last line of a long page stays inside. */}
      <i style={{ left: `min(${x}%, 100% - 6px)`, top: `min(${y}%, 100% - 4px)`, width, height }} />
    </span>
  );
}

/** Open while pointer or focus is inside, and a moment longer, so that a gap can be crossed. */
function useHoverOpen() {
  const [isOpen, setIsOpen] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const close = () => setIsOpen(false);
  useEffect(() => () => clearTimeout(timer.current), []);
  useEffect(() => (isOpen ? closeByEscape(() => setIsOpen(false)) : undefined), [isOpen]);

  function open(): void {
    clearTimeout(timer.current);
    setIsOpen(true);
  }
  function closeSoon(): void {
    clearTimeout(timer.current);
    timer.current = setTimeout(close, CLOSE_DELAY_MS);
  }
  const handlers = {
    onPointerEnter: open,
    onPointerLeave: closeSoon,
    onFocus: open,
    onBlur: closeSoon,
  };
  return { isOpen, close, handlers };
}
