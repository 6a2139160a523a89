import '@qd/web-user/kit/ui/theme/base.css';
import { splitAnswerChunks, type AnswerChunks } from '@qd/core/domain/agent-text/answerChunks.ts';
import { StreamingMarkdown } from '@qd/web-user/kit/markdown/index.ts';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { hostileLine, longCode, prose } from './texts.ts';

const PIECE_LENGTH = 32;
const TEXTS = { prose: prose(60_000), code: longCode(64_000), hostile: hostileLine(60_000) };

declare global {
  /** Streams a text and gives the time that each piece took, in milliseconds. */
  var measure: (name: keyof typeof TEXTS) => Promise<number[]>;
}

/** An answer as the timeline shows it: finished chunks, and the one that grows. */
function Answer({ chunks, committed }: AnswerChunks) {
  return chunks.map(({ index, markdown }) => (
    <div key={index} className="md">
      <StreamingMarkdown text={markdown} complete={index < committed} />
    </div>
  ));
}

globalThis.measure = async (name) => {
  const text = TEXTS[name];
  const column = document.createElement('div');
  column.style.width = 'calc(var(--w-column) - 2 * var(--w-gutter))';
  document.body.append(column);
  const root = createRoot(column);

  const times: number[] = [];
  let chunks: AnswerChunks | undefined;
  for (let length = PIECE_LENGTH; length <= text.length; length += PIECE_LENGTH) {
    const start = performance.now();
    chunks = splitAnswerChunks(text.slice(0, length), chunks);
    const answer = <Answer {...chunks} />;
    flushSync(() => root.render(answer));
    column.getBoundingClientRect();
    times.push(performance.now() - start);
    // Now and then the page draws, as it does in life.
    if (times.length % 20 === 0) await new Promise(requestAnimationFrame);
  }
  root.unmount();
  column.remove();
  return times;
};
