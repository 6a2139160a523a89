import type { TextPair } from '@qd/core/text.ts';
import type { ResultRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { countedDiff } from '#session/timeline/diffCounts.ts';
import { ChangedFileList } from '#session/timeline/results/ChangedFileList.tsx';
import { resultRenderers } from '#session/timeline/results/index.ts';
import { AnswerContext, type AnswerContextValue } from '#session/timeline/rows/rowContexts.ts';
import { RowView } from '#session/timeline/rows/RowView.tsx';
import { LAST_RUN_DIFFS } from './stepRows.ts';

const texts = {
  belowAnswer: { zh: '回答下方', en: 'Below an answer' },
  ownTurn: { zh: '没有运行过程的一轮', en: 'A turn without a run' },
  chips: { zh: '文件标签', en: 'Files as chips' },
  takesAll: { zh: '带上到这里为止的对话', en: 'Takes along the chat up to here' },
  isBlocked: { zh: '这一轮还没有结束', en: 'This turn hasn’t ended' },
} satisfies Record<string, TextPair>;

const SOURCES: ResultRow['sources'] = [
  { kind: 'web', url: 'https://www.rfc-editor.org/rfc/rfc9110', title: 'RFC 9110: HTTP Semantics' },
  { kind: 'file', url: 'src/net/upload-client.ts', title: 'upload-client.ts' },
  { kind: 'file', url: 'README.md', title: 'README.md' },
  { kind: 'web', url: 'https://developer.mozilla.org/docs/Web/HTTP/Status/503', title: '503' },
];

const row = (key: string, fields: Partial<ResultRow>): ResultRow => ({
  key,
  kind: 'result',
  turnId: key,
  at: '2026-03-27T10:46:00Z',
  turn: 1,
  prLinks: [],
  ...fields,
});

const BELOW_ANSWER = [
  row('last', { sources: SOURCES }),
  row('sources', { sources: SOURCES.slice(0, 1) }),
  row('plain', { turn: 2 }),
];
const OWN_TURN = [
  row('last', {
    branch: 'tolvenar/upload-retry',
    prLinks: ['https://github.com/harbor/web/pull/218', 'https://git.harbor.dev/changes/7'],
  }),
  row('paths', { turn: 2, files: ['src/net/index.ts'] }),
];

/** How turns end: files, sources, and what to do next. */
export default function Results() {
  const t = useT();
  const toast = useToast();
  const answer = useMemo(
    (): AnswerContextValue => ({
      env: {
        lastTurnFiles: LAST_RUN_DIFFS,
        onOpenFile: toast,
        onShowChanges: () => toast('src'),
        fork: {
          blocked: false,
          hint: t(texts.takesAll),
          pointOf: (turn) => turn,
          onFork: (seq) => toast(String(seq)),
        },
      },
      lastResult: 'last',
      summaryOf: () => '**Done**',
    }),
    [t, toast],
  );
  const blocked = useMemo(
    (): AnswerContextValue => ({
      ...answer,
      standalone: () => true,
      env: {
        ...answer.env,
        fork: answer.env.fork && { ...answer.env.fork, blocked: true, hint: t(texts.isBlocked) },
      },
    }),
    [answer, t],
  );

  return (
    <>
      <div className="gal-group">
        <h2>{t(texts.belowAnswer)}</h2>
        <AnswerContext value={answer}>{BELOW_ANSWER.map(draw)}</AnswerContext>
      </div>
      <div className="gal-group">
        <h2>{t(texts.ownTurn)}</h2>
        <AnswerContext value={blocked}>{OWN_TURN.map(draw)}</AnswerContext>
        <h2>{t(texts.chips)}</h2>
        <ChangedFileList look="chips" files={LAST_RUN_DIFFS.map(countedDiff)} onOpen={toast} />
      </div>
    </>
  );
}

function draw(result: TimelineRow) {
  return <RowView key={result.key} row={result} renderers={resultRenderers} />;
}
