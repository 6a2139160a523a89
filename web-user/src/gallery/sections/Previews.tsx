/*
 * Draws the screens that replace a preview, the editor for a note and the layer for picking an
 * element, each in a box of fixed size. SCREENS holds the props that vary, and the rest are the
 * same for all. The editor appears twice, with a new note and with one that has an id and text.
 * Typing in an editor is the only thing that changes state; other actions end in noop.
 */
import { useRef, useState, type ComponentProps, type ReactNode } from 'react';
import { AnnotationEditor } from '#panel/preview/annotate/AnnotationEditor.tsx';
import { AnnotationLayer } from '#panel/preview/annotate/AnnotationLayer.tsx';
import type { AnnotationMode } from '#panel/preview/annotate/useAnnotationMode.ts';
import type { EditedNote } from '#panel/preview/annotate/useOpenNote.ts';
import '#panel/preview/frame/preview.css';
import { PreviewStatusScreen } from '#panel/preview/frame/PreviewStatusScreen.tsx';

type Screen = Pick<
  ComponentProps<typeof PreviewStatusScreen>,
  'view' | 'restart' | 'isBlank' | 'isPreparing'
>;

/**
 * Uses noop before its declaration, which works because function declarations are hoisted. As a
 * const arrow it would throw while the module loads.
 */
const SCREENS: readonly Screen[] = [
  { view: 'load' },
  { view: 'load', isPreparing: true },
  { view: 'down' },
  { view: 'down', restart: { kind: 'restart', run: noop } },
  { view: 'down', restart: { kind: 'no', why: 'Paused' } },
  { view: 'down', restart: { kind: 'pending' } },
  { view: 'block' },
  { view: 'auth' },
  { view: 'empty', isBlank: true },
];

/**
 * Has neither an id nor text; the second editor adds both. The rect lies within the 420 by 240 box
 * of Page.
 */
const NOTE: EditedNote = {
  tabId: 1,
  url: 'http://localhost:3000/',
  selector: 'h1',
  label: 'h1.title',
  snippet: 'Three teas of spring in one small box',
  rect: { x: 40, y: 0, w: 200, h: 20 },
  text: '',
};

/** What stands in the place of a previewed page, and over it while the user writes notes. */
export default function Previews() {
  // The index can serve as the key because the list never changes order. The layer's mode holds
  // just on and setOn behind a cast, so a member it newly needs won't be reported by the compiler.
  return (
    <>
      {SCREENS.map((screen, index) => (
        <Page key={index}>
          <PreviewStatusScreen
            {...screen}
            addr="localhost:5173/orders"
            onRetry={noop}
            onExt={noop}
          />
        </Page>
      ))}
      <Editor note={NOTE} />
      <Editor note={{ ...NOTE, noteId: 'a1', text: 'Say “Spring in three teas”.' }} />
      <Page>
        <AnnotationLayer
          mode={{ on: true, setOn: noop } as Partial<AnnotationMode> as AnnotationMode}
          boxRef={{ current: null }}
          focusBackRef={{ current: null }}
        />
      </Page>
    </>
  );
}

/**
 * Text starts from the note and then lives here: write updates it, and the note is rebuilt with it
 * on each render. Page and the editor share boxRef, so the editor can find the element that
 * surrounds it.
 */
function Editor({ note }: { note: EditedNote }) {
  const boxRef = useRef<HTMLDivElement>(null);
  const [text, write] = useState(note.text);
  return (
    <Page ref={boxRef}>
      <AnnotationEditor
        note={{ ...note, text }}
        mode={{ write, discard: noop, save: noop, remove: noop }}
        boxRef={boxRef}
        focusBackRef={{ current: null }}
      />
    </Page>
  );
}

/**
 * The relative position makes the box the reference for absolutely positioned children, which
 * would otherwise be placed against an ancestor outside it.
 */
function Page({ ref, children }: { ref?: ComponentProps<'div'>['ref']; children: ReactNode }) {
  return (
    <div ref={ref} style={{ position: 'relative', width: 420, height: 240 }}>
      {children}
    </div>
  );
}

function noop(): void {}
