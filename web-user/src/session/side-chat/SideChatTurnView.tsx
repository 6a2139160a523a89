import { memo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Badge, Icon, type IconName } from '#kit/ui/index.ts';
import { PreviewLinkCards } from '#panel/preview-links/index.ts';
import { sideChatTexts as texts } from './sideChatTexts.ts';
import { sideChatTurnSteps, type SideChatToolStep, type SideChatTurn } from './sideChatTurns.ts';

/** A question and its answer. Drawn again only when they change. */
export const SideChatTurnView = memo(function SideChatTurnView({ turn }: { turn: SideChatTurn }) {
  const t = useT();
  const { input, output, state } = turn;
  return (
    <div className="side-chat-turn">
      <div className="side-chat-me">
        <span className="sr-only">{t(texts.you)}</span>
        <div>
          <AnyText>{input}</AnyText>
        </div>
      </div>
      <SideChatToolList steps={sideChatTurnSteps(turn)} />
      {(output || state === 'completed') && (
        <div className="side-chat-reply">
          <span>{t(texts.assistant)}</span>
          {textBlocks(output ?? '').map((text, index) => (
            <ReplyBlock key={index} text={text} />
          ))}
          {output && state === 'completed' && <PreviewLinkCards text={output} />}
        </div>
      )}
    </div>
  );
});

const ReplyBlock = memo(function ReplyBlock({ text }: { text: string }) {
  return (
    <div>
      <AnyText>{text}</AnyText>
    </div>
  );
});

const BLOCK_LENGTH = 2000;

/** Cuts a long text at line ends. While it grows, only the last block has to be laid out again. */
function textBlocks(text: string): string[] {
  const blocks: string[] = [];
  let start = 0;
  let end = text.indexOf('\n', BLOCK_LENGTH);
  while (end !== -1) {
    blocks.push(text.slice(start, end));
    start = end + 1;
    end = text.indexOf('\n', start + BLOCK_LENGTH);
  }
  return [...blocks, text.slice(start)];
}

function SideChatToolList({ steps }: { steps: readonly SideChatToolStep[] }) {
  const t = useT();
  if (steps.length === 0) return null;
  return (
    <ul className="side-chat-tools" aria-label={t(texts.toolCalls)}>
      {steps.map((step, index) => (
        <li key={index} data-denied={step.denied}>
          <Icon name={stepIcon(step)} size={14} />
          <span className="cut">{step.summary}</span>
          {step.denied && <Badge>{t(texts.denied)}</Badge>}
        </li>
      ))}
    </ul>
  );
}

function stepIcon({ name, denied }: SideChatToolStep): IconName {
  if (denied) return 'forbid';
  switch (name) {
    case 'Grep':
    case 'Glob':
      return 'search';
    case 'LS':
      return 'folder';
    default:
      return 'file';
  }
}
