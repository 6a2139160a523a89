/*
 * Draws the tokens within a line, and keeps the result for the next render. renderInline handles a
 * list of tokens and renderToken a single one; they call each other for nested marks, one level
 * deeper each time. The context passes down the environment, the references and whether a link is
 * around.
 */
import type { Token, Tokens } from 'marked';
import type { Key, ReactNode } from 'react';
import { decodeEntities } from '../engine/entities.ts';
import { isLineBreak } from '../engine/htmlTags.ts';
import type { MarkdownRefs } from '../engine/refs.ts';
import { MAX_DEPTH, type MarkdownToken } from '../engine/tokens.ts';
import type { MarkdownEnv } from '../env.ts';
import { lineText } from '../plainText.ts';
import { CodeSpan } from './CodeSpan.tsx';
import { MarkdownImage } from './MarkdownImage.tsx';
import { MarkdownLink } from './MarkdownLink.tsx';
import { renderText } from './renderText.tsx';

/** What everything in a text is drawn with. */
export interface RenderContext {
  env: MarkdownEnv;
  refs: MarkdownRefs;
  /**
   * Set below a link, so that images and code in it don't take the click for themselves.
   */
  inLink: boolean;
  /** How many tokens are around. */
  depth: number;
}

/**
 * A drawn line with what it was drawn with. The nodes may be used again only while environment,
 * references, link state and count are the same.
 */
interface Drawn extends Omit<RenderContext, 'depth'> {
  /**
   * A line can grow behind an unchanged first token: two tokens drawn before and three now means
   * drawing again.
   */
  count: number;
  nodes: ReactNode[];
}

/**
 * By the first token. Lines of a growing text keep their tokens while they stay the same; given the
 * same elements again, React passes them over.
 */
const drawnLines = new WeakMap<Token, Drawn>();

/** The content of a line. */
export function renderInline(tokens: readonly Token[], context: RenderContext): ReactNode[] {
  const [first] = tokens;
  // Without a first token there is no key to store a result under, and nothing to draw.
  if (!first) return [];
  // Too deep to go on: the source of each token is shown, marks included.
  if (context.depth > MAX_DEPTH) return tokens.map(({ raw }) => raw);

  const { env, refs, inLink, depth } = context;
  const count = tokens.length;
  const drawn = drawnLines.get(first);
  const isSame = drawn?.env === env && drawn.refs === refs && drawn.inLink === inLink;
  if (isSame && drawn.count === count) return drawn.nodes;

  const inside = { ...context, depth: depth + 1 };
  // A box is drawn here and not in renderToken, because its name comes from the whole line around
  // it.
  const nodes = tokens.map((token, index) =>
    token.type === 'checkbox'
      ? renderCheckbox(token as Tokens.Checkbox, index, lineText(tokens, refs))
      : renderToken(token as MarkdownToken, index, inside),
  );
  // Replaces an older entry of the same token, so there is one result for each at a time.
  drawnLines.set(first, { env, refs, inLink, count, nodes });
  return nodes;
}

/** The box of a task, named by what is to be done. */
export function renderCheckbox({ checked }: Tokens.Checkbox, key: Key, name: string): ReactNode {
  return <input key={key} type="checkbox" checked={checked} aria-label={name} readOnly disabled />;
}

function renderToken(token: MarkdownToken, key: number, context: RenderContext): ReactNode {
  const { env, refs, inLink } = context;
  switch (token.type) {
    case 'strong':
      return <strong key={key}>{renderInline(token.tokens, context)}</strong>;
    case 'em':
      return <em key={key}>{renderInline(token.tokens, context)}</em>;
    case 'del':
      return <del key={key}>{renderInline(token.tokens, context)}</del>;
    case 'codespan':
      return <CodeSpan key={key} text={token.text} env={env} inLink={inLink} />;
    case 'br':
      return <br key={key} />;
    case 'link':
      return (
        <MarkdownLink key={key} href={token.href} text={token.text} env={env}>
          {renderInline(token.tokens, { ...context, inLink: true })}
        </MarkdownLink>
      );
    case 'image':
      return (
        <MarkdownImage
          key={key}
          href={token.href}
          alt={lineText(token.tokens, refs)}
          title={token.title ? decodeEntities(token.title) : undefined}
          env={env}
          inLink={inLink}
        />
      );
    case 'footnoteRef': {
      const footnote = refs.footnotes.get(token.id);
      // A reference to a note that doesn't exist stays as it was written.
      if (!footnote) return token.raw;
      return (
        <sup key={key} className="md-fnref" title={decodeEntities(footnote.text)}>
          {footnote.n}
        </sup>
      );
    }
    case 'text':
      // A text token may hold tokens of its own, such as bold words in a list item; its plain text
      // would lose them.
      if ('tokens' in token && token.tokens) return renderInline(token.tokens, context);
      return renderText(decodeEntities(token.text), key);
    case 'escape':
      return decodeEntities(token.text);
    case 'html':
      // A line break is the one tag drawn as an element here. Any other comes out as visible text,
      // since React escapes strings.
      return isLineBreak(token.raw) ? <br key={key} /> : token.raw;
    default:
      return token.raw;
  }
}
