import { useT } from '#kit/text/useT.ts';
import { AnyText } from '#kit/ui/index.ts';
import type { AskQuestion } from '../askModel.ts';
import { approvalCardTexts as texts } from '../cardTexts.ts';

export interface AskOptionsProps {
  question: AskQuestion;
  /** Unique in the page: the browser groups radio buttons by it. */
  name: string;
  picked: readonly string[];
  isOff: boolean;
  onChoose: (label: string) => void;
}

/** The answers to choose from: one, or as many as the user likes. */
export function AskOptions({ question, name, picked, isOff, onChoose }: AskOptionsProps) {
  const t = useT();
  const { title, options, isMultiple } = question;
  return (
    <div
      className="ask-os"
      role={isMultiple ? 'group' : 'radiogroup'}
      aria-label={typeof title === 'string' ? title : t(texts.options)}
    >
      {options.map(({ label, description }) => (
        <label key={label} className="ask-o">
          <input
            type={isMultiple ? 'checkbox' : 'radio'}
            name={name}
            checked={picked.includes(label)}
            aria-disabled={isOff || undefined}
            onChange={() => {
              if (!isOff) onChoose(label);
            }}
          />
          <span>
            <AnyText>{label}</AnyText>
            {description && (
              <small>
                <AnyText>{description}</AnyText>
              </small>
            )}
          </span>
        </label>
      ))}
    </div>
  );
}
