/*
 * Draws the waking of the environment as a list with a single step, whose line names the row's
 * `text`. The flag `done` alone decides the class, the `data-phase`, the icon or ring and the
 * words for screen readers, so these have to change together to tell the same state.
 */
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon } from '#kit/ui/index.ts';
import { Ring } from '../Ring.tsx';
import type { RowProps } from '../rows/rowRenderer.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import './notes.css';

/** The environment of the task has to wake before the agent can begin. */
export function EnvWakeStep({ row: { text, done } }: RowProps<'status'>) {
  const t = useT();
  return (
    <div className="work">
      <ul className="steps">
        <li
          className={classNames('step', !done && 'run')}
          data-phase={done ? 'finished' : 'started'}
        >
          <div className="step-h">
            {done ? <Icon name="okcircle" size={15} className="step-ok" /> : <Ring />}
            <span className="step-tx">{t(texts.wakeEnv, { name: text })}</span>
            <span className="sr-only">{t(done ? commonWords.done : texts.planRunning)}</span>
          </div>
        </li>
      </ul>
    </div>
  );
}
