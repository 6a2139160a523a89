import { useEffect, useMemo, useRef, useState } from 'react';
import { createHighlighter } from '#kit/highlight/createHighlighter.ts';
import {
  CodeCopyButton,
  CodeFrame,
  collectRefs,
  MarkdownBlocks,
  MarkdownEnvProvider,
  StreamingMarkdown,
  type MarkdownEnv,
} from '#kit/markdown/index.ts';
import { useLang } from '#kit/text/useT.ts';
import { ANSWERS } from './answerTexts.ts';

const highlighter = createHighlighter();
const ignore = () => undefined;

/** What agents write: the usual, everything that Markdown has, HTML, and a text that is arriving. */
export default function Answers() {
  const lang = useLang();
  const container = useRef<HTMLDivElement>(null);
  const env = useMemo(
    (): MarkdownEnv => ({
      highlighter,
      openLink: ignore,
      openImage: ignore,
      openPath: ignore,
      resolveImage: drawChart,
      linkRefs: { lang, repo: 'harbor/web' },
      renderCode: (block) => <CodeFrame label="Code" {...block} />,
    }),
    [lang],
  );
  const { answer, elements, html } = ANSWERS[lang];

  return (
    <MarkdownEnvProvider value={env}>
      <div className="gal-group" ref={container}>
        <CodeCopyButton container={container} />
        {[answer, elements, html].map((text) => (
          <div key={text} className="gal-answer md">
            <MarkdownBlocks raw={text} refs={collectRefs(text)} />
          </div>
        ))}
        <div className="gal-answer md">
          <Arriving key={answer} text={answer} />
        </div>
      </div>
    </MarkdownEnvProvider>
  );
}

/** Comes in small pieces, again and again. */
function Arriving({ text }: { text: string }) {
  const [length, setLength] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setLength((before) => (before + 4) % (text.length + 400)), 30);
    return () => clearInterval(timer);
  }, [text]);
  return <StreamingMarkdown text={text.slice(0, length)} />;
}

function drawChart(): string {
  const canvas = document.createElement('canvas');
  canvas.width = 480;
  canvas.height = 120;
  const pen = canvas.getContext('2d');
  for (const [index, height] of [90, 96, 88, 102, 46, 44, 50, 43].entries()) {
    if (pen) pen.fillStyle = index < 4 ? '#8a90a0' : '#3b84cb';
    pen?.fillRect(index * 60, 120 - height, 44, height);
  }
  return canvas.toDataURL();
}
