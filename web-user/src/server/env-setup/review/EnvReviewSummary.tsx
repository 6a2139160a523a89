/*
 * Shows the finished review as a message of the user: whether the script was edited, the names of
 * the secrets and the number of variables, but no values.
 */
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { OwnMessage } from '#session/timeline/index.ts';
import { reviewTexts as texts } from './reviewTexts.ts';

export interface ReviewSummary {
  /**
   * Also false when the script was changed but its step was skipped in the end.
   */
  setupChanged: boolean;
  /** Names. */
  secrets: readonly string[];
  /**
   * Counts the variables that have a name, with or without a value.
   */
  vars: number;
}

/** What the user has confirmed, said on their side of the chat. */
export function EnvReviewSummary({ setupChanged, secrets, vars }: ReviewSummary) {
  const t = useT();
  return (
    <OwnMessage>
      <div className="er-summary">
        <b>{t(texts.finished)}</b>
        <span>{t(setupChanged ? texts.edited : texts.confirmed)}</span>
        <span>
          {t(texts.secretsAre)}
          {secrets.length === 0 && t(commonWords.none)}
          {secrets.map((name, index) => (
            <span key={name}>
              {index > 0 && ' '}
              <code className="es-code">{name}</code>
            </span>
          ))}
          {secrets.length > 0 && t(texts.secretsSaved)}
        </span>
        <span>{t(texts.varCount, { n: vars })}</span>
      </div>
    </OwnMessage>
  );
}
