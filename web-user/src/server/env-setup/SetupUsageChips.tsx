import type { SetupUsage } from '@qd/contracts/envDefinition.ts';
import {
  defaultEffort,
  isEffortLevel,
  ModelDisplay,
  useHarnessModelSections,
} from '#models/model-choice/index.ts';
import { ContextRing } from '#session/session-page/context-ring/index.ts';

const HARNESS = 'claude_code';

/** With what the setup was written. Until the service has told, with what it will be. */
export function SetupUsageChips({ usage }: { usage: SetupUsage | undefined }) {
  const { models = [], sections } = useHarnessModelSections(HARNESS);
  const { serverDefault } = sections;
  const [first] = sections.sections.toSorted((a, b) => Number(b.isDefault) - Number(a.isDefault));
  const usual = serverDefault?.model ?? first?.models[0]?.name;
  const name = usage?.model ?? usual;
  const model = models.find((known) => name && [known.name, known.display_name].includes(name));
  const effort =
    usage?.reasoning_effort ??
    (usage?.model ? undefined : (serverDefault?.reasoning_effort ?? defaultEffort(model)));
  const contextTokens = usage?.context_tokens ?? 0;
  return (
    <>
      {contextTokens > 0 && <ContextRing used={contextTokens} max={model?.context_window} />}
      <ModelDisplay
        harness={HARNESS}
        model={name}
        effort={isEffortLevel(effort) ? effort : undefined}
      />
    </>
  );
}
