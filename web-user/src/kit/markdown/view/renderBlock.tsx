/*
 * Turns one block token into React elements, and calls itself for the blocks inside quotes and
 * list items. Lines of text go on to renderInline with the same context. The context carries the
 * depth, which grows by one with each block, so deep nesting ends as plain source text instead of
 * exhausting the stack.
 */
import type { Token, Tokens } from 'marked';
import { Fragment, type Key, type ReactNode } from 'react';
import { MAX_DEPTH, type MarkdownToken } from '../engine/tokens.ts';
import { lineText } from '../plainText.ts';
import { CodeBlock } from './CodeBlock.tsx';
import { renderCheckbox, renderInline, type RenderContext } from './renderInline.tsx';
import { renderText } from './renderText.tsx';

/** A block and all in it. What has no look of its own is shown as it is written. */
export function renderBlock(block: Token, key: Key, outside: RenderContext): ReactNode {
  const token = block as MarkdownToken;
  const context = { ...outside, depth: outside.depth + 1 };
  if (context.depth > MAX_DEPTH) return asWritten(token, key);

  switch (token.type) {
    case 'space':
    case 'def':
      return null;
    case 'heading': {
      // With the default shift of 1, # becomes h2 and ##### becomes h6; ###### stays h6, as there
      // is no h7. A negative shift counts as 0.
      const level = Math.min(6, token.depth + Math.max(0, context.env.headingShift ?? 1));
      const Heading = `h${level}` as 'h1';
      return <Heading key={key}>{renderInline(token.tokens, context)}</Heading>;
    }
    case 'paragraph':
      return <p key={key}>{renderInline(token.tokens, context)}</p>;
    case 'text':
      return <p key={key}>{renderInline([token], context)}</p>;
    case 'code': {
      // Only the first word after the fence is the language: "ts numbers" gives "ts", and no word
      // at all gives an empty string.
      const [lang = ''] = (token.lang ?? '').trim().split(/\s/);
      return (
        <CodeBlock
          key={key}
          lang={lang}
          code={token.text}
          complete={!token.open}
          env={context.env}
        />
      );
    }
    case 'blockquote':
      return (
        <blockquote key={key}>
          {token.tokens.map((child, index) => renderBlock(child, index, context))}
        </blockquote>
      );
    case 'hr':
      return <hr key={key} />;
    case 'list':
      return renderList(token, key, context);
    case 'table':
      return renderTable(token, key, context);
    case 'footnoteDef':
      // A note that isn't among the numbered ones shows its id in place of a number.
      return (
        <div key={key} className="md-fn">
          <sup>{context.refs.footnotes.get(token.id)?.n ?? token.id}</sup>{' '}
          {renderInline(token.tokens, context)}
        </div>
      );
    default:
      return asWritten(token, key);
  }
}

function renderList(list: Tokens.List, key: Key, context: RenderContext): ReactNode {
  const items = list.items.map((item, index) => (
    <li key={index}>
      {item.tokens.map((token, position) => {
        if (token.type === 'checkbox') {
          // The token right after the box names it. A slice past the end is empty, so a box with
          // nothing after it needs no case of its own.
          const task = item.tokens.slice(position + 1, position + 2);
          return renderCheckbox(token as Tokens.Checkbox, position, lineText(task, context.refs));
        }
        // Text directly in an item is drawn without a paragraph, which renderBlock would put
        // around it. Other tokens, such as a list inside the item, are blocks.
        if (token.type !== 'text') return renderBlock(token, position, context);
        return <Fragment key={position}>{renderInline([token], context)}</Fragment>;
      })}
    </li>
  ));
  if (!list.ordered) return <ul key={key}>{items}</ul>;
  // A list from 1 needs no attribute; one that starts at 3, or at 0, keeps its number.
  return (
    <ol key={key} start={list.start === '' || list.start === 1 ? undefined : list.start}>
      {items}
    </ol>
  );
}

function renderTable({ header, rows }: Tokens.Table, key: Key, context: RenderContext): ReactNode {
  const renderCells = (Cell: 'th' | 'td', cells: readonly Tokens.TableCell[]) => (
    <tr>
      {cells.map(({ tokens, align }, index) => (
        <Cell key={index} style={align ? { textAlign: align } : undefined}>
          {renderInline(tokens, context)}
        </Cell>
      ))}
    </tr>
  );
  return (
    <div key={key} className="md-table">
      <table>
        <thead>{renderCells('th', header)}</thead>
        <tbody>
          {rows.map((cells, index) => (
            <Fragment key={index}>{renderCells('td', cells)}</Fragment>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * The way out for unknown tokens and for those too deep. It takes the raw source and doesn't look
 * at child tokens, so the recursion ends here.
 */
function asWritten({ raw }: Token, key: Key): ReactNode {
  return (
    <p key={key} className="md-plain">
      {renderText(raw, 0)}
    </p>
  );
}
