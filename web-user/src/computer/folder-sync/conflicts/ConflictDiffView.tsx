/*
 * Shows the local and the cloud version of a conflicting file next to each other, with the lines
 * that differ marked. The state decides first between a spinner, an error text and the two sides.
 * For the sides, each version is reduced to a text, or to undefined if it can't be read, and the
 * texts are compared if both are there. A side with a note shows that in place of its lines.
 */
import type { ConflictChoice, ConflictDiff, ConflictSide } from '@qd/core/platform/sync.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { memo, useMemo } from 'react';
import { withoutLongLines } from '#kit/code-view/index.ts';
import { hasLongWord } from '#kit/text/longWord.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, Spinner, Status } from '#kit/ui/index.ts';
import { conflictErrorText, sizeText } from './conflictTexts.ts';
import './conflicts.css';
import { conflictDiffPair, plainLines, type DiffLine } from './lineDiff.ts';

const texts = {
  loading: { zh: '正在读取差异', en: 'Loading differences' },
  local: { zh: '本地 · 这台电脑', en: 'Local · this computer' },
  cloud: { zh: '云端', en: 'Cloud' },
  truncated: {
    zh: ' · 内容过长，只比较了前 200 KB',
    en: ' · too long, only the first 200 KB compared',
  },
  notHere: {
    zh: '云端版本还没下载到这台电脑，看不到内容',
    en: 'The cloud version hasn’t been downloaded to this computer yet',
  },
  binary: { zh: '二进制文件 · {size}', en: 'Binary file · {size}' },
  deleted: { zh: '这一侧已删除', en: 'Deleted on this side' },
  same: { zh: '（内容相同）', en: '(Same content)' },
} satisfies Record<string, TextPair>;

/** What is known of a conflict's two versions. Undefined while they are being read. */
export type DiffState = { diff: ConflictDiff } | { error: unknown } | undefined;

export interface ConflictDiffViewProps {
  state: DiffState;
  choice: ConflictChoice | undefined;
}

/** Both versions of a file, side by side. */
export function ConflictDiffView({ state, choice }: ConflictDiffViewProps) {
  const t = useT();
  if (!state) {
    return (
      <p className="cfl-note">
        <Spinner size={14} />
        <Status as="span" isLoading>
          {t(texts.loading)}
        </Status>
      </p>
    );
  }
  if ('error' in state) return <p className="cfl-note">{t(conflictErrorText(state.error))}</p>;
  return <BothSides diff={state.diff} choice={choice} />;
}

function BothSides({ diff, choice }: { diff: ConflictDiff; choice: ConflictChoice | undefined }) {
  // Picking a choice renders this again with the same diff. The memo then keeps both line arrays
  // identical, which spares the comparison and lets the memoised `DiffLines` skip its work.
  const { local, cloud } = useMemo(() => sidesOf(diff), [diff]);
  // With `keep_local` the local side is "on" and the cloud side "off". With `keep_both`, or no
  // choice, neither side gets a look.
  const lookOf = (own: ConflictChoice, other: ConflictChoice) =>
    choice === own ? 'on' : choice === other ? 'off' : undefined;
  return (
    <div className="cfl-sides">
      <SideView title={texts.local} look={lookOf('keep_local', 'keep_cloud')} side={local} />
      <SideView title={texts.cloud} look={lookOf('keep_cloud', 'keep_local')} side={cloud} />
    </div>
  );
}

interface SideContent {
  isTruncated: boolean;
  /** Says why there are no lines to show. */
  note?: TextPair;
  lines: readonly DiffLine[];
}

function sidesOf(diff: ConflictDiff): { local: SideContent; cloud: SideContent } {
  // Null stands for a version that isn't on this computer, whatever `diff.cloud` holds; `textOf`
  // and `noteOf` both rely on that.
  const cloudSide = diff.cloudUnavailable ? null : diff.cloud;
  const localText = textOf(diff.local, diff.isBinary);
  const cloudText = textOf(cloudSide, diff.isBinary);
  // A deleted side has the text '' and is still compared, so the other side is set against an
  // empty file. If one text is undefined, the readable side shows plain lines and the other shows
  // its note.
  const pair =
    localText !== undefined && cloudText !== undefined
      ? conflictDiffPair(localText, cloudText)
      : { local: plainLines(localText ?? ''), cloud: plainLines(cloudText ?? '') };
  return {
    local: {
      isTruncated: diff.local.truncated,
      note: noteOf(diff.local, localText),
      lines: pair.local,
    },
    cloud: {
      isTruncated: cloudSide?.truncated ?? false,
      note: noteOf(cloudSide, cloudText),
      lines: pair.cloud,
    },
  };
}

/** Undefined for a side that can't be read as text. */
function textOf(side: ConflictSide | null, isBinary: boolean): string | undefined {
  // Has to come before the binary test: a deleted side counts as empty text even when the file is
  // binary.
  if (side && !side.exists) return '';
  return isBinary || !side || side.isBinary ? undefined : (side.text ?? undefined);
}

function noteOf(side: ConflictSide | null, text: string | undefined): TextPair | undefined {
  // The order matters. A null side has no fields to read, and a deleted one has a text, so the
  // last line alone would give it no note.
  if (!side) return texts.notHere;
  if (!side.exists) return texts.deleted;
  return text === undefined ? formatPair(texts.binary, { size: sizeText(side.size) }) : undefined;
}

interface SideViewProps {
  title: TextPair;
  /** Whether the user keeps this version or the other one. */
  look: 'on' | 'off' | undefined;
  side: SideContent;
}

function SideView({ title, look, side: { isTruncated, note, lines } }: SideViewProps) {
  const t = useT();
  return (
    <div className={classNames('cfl-side', look)}>
      <small>
        {t(title)}
        {isTruncated && t(texts.truncated)}
      </small>
      {note ? <p>{t(note)}</p> : <DiffLines lines={lines} />}
    </div>
  );
}

/**
 * Class names by kind of line; an unchanged line gets none.
 */
const LOOKS = { ' ': undefined, '+': 'add', '-': 'del', '…': 'gap' } as const;

const DiffLines = memo(function DiffLines({ lines }: { lines: readonly DiffLine[] }) {
  const t = useT();
  if (lines.length === 0) return <p>{t(texts.same)}</p>;
  // All lines go in together, and the result is matched to the kinds by index below, so it must
  // keep their number and order.
  const shownTexts = withoutLongLines(lines.map(({ text }) => text));
  return (
    <pre>
      {lines.map(({ kind }, index) => {
        const text = shownTexts[index]!;
        // The index will do as a key, since the lines have no ids and keep no state of their own.
        return (
          <div key={index} className={classNames(LOOKS[kind], hasLongWord(text) && 'long-word')}>
            {kind === '…' ? (
              kind
            ) : (
              <>
                <i>{kind}</i> {text}
              </>
            )}
          </div>
        );
      })}
    </pre>
  );
});
