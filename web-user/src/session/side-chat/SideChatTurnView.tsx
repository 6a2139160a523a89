import { memo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Badge, Icon, type IconName } from '#kit/ui/index.ts';
import { SIDE_CHAT_MSG as texts } from './sideChatTexts.ts';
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
          <AnyText>{output}</AnyText>
        </div>
      )}
    </div>
  );
});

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
