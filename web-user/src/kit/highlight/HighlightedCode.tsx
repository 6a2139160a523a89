import { Fragment, memo, type CSSProperties } from 'react';
import './highlight.css';
import { TOKEN_STYLE, type HighlightLine, type HighlightToken } from './highlightLine.ts';

export interface HighlightedCodeProps {
  lines: readonly HighlightLine[];
}

/** Highlighted code, for inside a `code` element. */
export function HighlightedCode({ lines }: HighlightedCodeProps) {
  return lines.map((line, index) => (
    <Fragment key={index}>
      {index > 0 && '\n'}
      <HighlightedLine line={line} />
    </Fragment>
  ));
}

interface HighlightedLineProps {
  line: HighlightLine;
}

const HighlightedLine = memo(function HighlightedLine({ line }: HighlightedLineProps) {
  return line.map((token, index) =>
    token.length === 1 ? (
      token[0]
    ) : (
      <span key={index} className="hl" style={tokenStyle(token)}>
        {token[0]}
      </span>
    ),
  );
});

function tokenStyle([, light, dark, style = 0]: HighlightToken): CSSProperties {
  return {
    '--hl': light,
    '--hd': dark,
    fontStyle: style & TOKEN_STYLE.italic ? 'italic' : undefined,
    fontWeight: style & TOKEN_STYLE.bold ? 'var(--fw-strong)' : undefined,
    textDecoration: style & TOKEN_STYLE.underline ? 'underline' : undefined,
  } as CSSProperties;
}
