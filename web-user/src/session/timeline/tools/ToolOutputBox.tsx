/*
 * Shows a call's command and output in one scrollable text, under a title and a copy button. The
 * output is cut into groups of lines, and each run of equally marked lines is written to a text
 * node that grows in place. React draws the elements around those nodes but not their text, so an
 * update leaves the user's selection alone.
 */
import type { ToolPayload } from '@qd/contracts/events.ts';
import { textOrEmpty } from '@qd/core/json.ts';
import type { Language } from '@qd/core/text.ts';
import { Fragment, useLayoutEffect, useMemo, useRef, useState, type CSSProperties } from 'react';
import { useLang } from '#kit/text/useT.ts';
import { classNames, CopyButton } from '#kit/ui/index.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { isToolRunning } from '../toolState.ts';
import { useWriteClipboard } from '../writeClipboard.ts';
import { outputGroups, type OutputMark } from './outputGroups.ts';
import { commandText, isShellKind, toolTexts, toolKindOf } from './toolKind.ts';
import { shownText, toolTitle } from './toolText.ts';

/** What a call ran and what came back. */
export function ToolOutputBox({ tool }: { tool: ToolPayload }) {
  const language = useLang();
  // Settled on mount: a call that finishes while its box is shown keeps `is-live`, and one that
  // had already finished never gets it.
  const [isLive] = useState(() => isToolRunning(tool));
  const writeClipboard = useWriteClipboard();
  const command = isShellKind(toolKindOf(tool)) ? commandText(tool) : '';
  const output = shownText(tool);
  const groups = useMemo(() => outputGroups(output), [output]);
  // Takes the output with the empty lines at its end, unlike the box: `ls` that brought back `a`
  // and a line break gives `$ ls`, `a` and that break. An edit without output gives its marked
  // changes instead.
  const copied = () =>
    [command && `$ ${command}`, textOrEmpty(tool.output) || output].filter(Boolean).join('\n');

  return (
    <div className="ar-out">
      <header>
        <span className="cut">{boxTitle(tool, language)}</span>
        <CopyButton size="sm" feedback="fade" text={copied} copy={writeClipboard} />
      </header>
      <pre className={classNames(isLive && 'is-live')}>
        <span>
          {command && <span className="cmd">{command}</span>}
          {groups.map(({ lineCount, parts }, group) => (
            <span
              key={group}
              className="ar-lines"
              style={{ '--lines': lineCount } as CSSProperties}
            >
              {parts.map(({ mark, text }, index) => (
                <Fragment key={index}>
                  {index > 0 && '\n'}
                  <GrowingText className={mark} text={text} />
                </Fragment>
              ))}
            </span>
          ))}
        </span>
      </pre>
    </div>
  );
}

/** Only adds what is new at the end, so what the user has selected stays selected. */
function GrowingText({ className, text }: { className: OutputMark | undefined; text: string }) {
  const ref = useRef<HTMLSpanElement>(null);
  // One node for as long as the component is mounted. React renders the span without children and
  // so never touches it.
  const [node] = useState(() => new Text());
  useLayoutEffect(() => ref.current!.append(node), [node]);
  useLayoutEffect(() => {
    // From `ab` to `abc`, `kept` is 2 and only `c` is inserted. Text that doesn't continue the old
    // one replaces it from 0. The count may reach past the end, as the DOM cuts it to what is
    // there.
    const kept = text.startsWith(node.data) ? node.length : 0;
    node.replaceData(kept, node.length, text.slice(kept));
  }, [node, text]);
  return <span ref={ref} className={className} />;
}

/**
 * A command already stands in the box, so its title is a general word; a file is named in full, as
 * the row shows only its short name.
 */
function boxTitle(tool: ToolPayload, language: Language): string {
  const kind = toolKindOf(tool);
  switch (kind) {
    case 'run':
    case 'test':
    case 'shot':
      return texts.terminal[language];
    case 'search':
      return texts.matches[language];
    case 'read':
    case 'edit':
    case 'image':
      return toolTitle(tool, language);
    default:
      return toolTexts[kind].verb[language];
  }
}
