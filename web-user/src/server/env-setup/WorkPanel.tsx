import { useServiceNow } from '#app/useServiceNow.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { classNames, Icon, Shimmer, Spinner } from '#kit/ui/index.ts';
import { RunHead } from '#session/timeline/index.ts';
import type { EnvSetupState } from './envSetup.ts';
import { chatTexts as texts } from './envSetupTexts.ts';
import { setupSteps, workText, workTime, type SetupStep, type WorkTime } from './setupView.ts';

const TICK_MS = 1000;

export interface WorkPanelProps {
  state: EnvSetupState;
  onToggle: (isOpen: boolean) => void;
}

/** How far the setup is. */
export function WorkPanel({ state, onToggle }: WorkPanelProps) {
  const t = useT();
  const steps = setupSteps(state, t, useLang());
  const time = workTime(state);
  const isShown = state.isPanelOpen ?? time.isWorking;
  return (
    <div className="ar" data-state={time.isWorking ? 'run' : undefined}>
      <RunHead isOpen={isShown} onToggle={() => onToggle(!isShown)}>
        <WorkedFor time={time} />
      </RunHead>
      {isShown && <StepList steps={steps} />}
    </div>
  );
}

/** The only part of the page that changes with each second. */
function WorkedFor({ time }: { time: WorkTime }) {
  const t = useT();
  const text = workText(time, useServiceNow(TICK_MS, time.isWorking), t);
  return (
    <span className={classNames('ar-lb', time.isWorking && 'qd-shim')}>
      {time.isWorking ? <Shimmer text={text} /> : text}
    </span>
  );
}

const ICONS = {
  done: <Icon name="okcircle" />,
  run: <Spinner size={14} />,
  fail: <Icon name="warn" />,
};

export function StepList({ steps }: { steps: readonly SetupStep[] }) {
  const t = useT();
  return (
    <ul className="es-steps" aria-label={t(texts.steps)}>
      {steps.map(({ label, state }) => (
        <li key={label} data-state={state}>
          {ICONS[state]}
          {label}
        </li>
      ))}
    </ul>
  );
}
