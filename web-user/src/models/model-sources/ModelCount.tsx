import { useT } from '#kit/text/useT.ts';
import { modelsTexts } from './modelsTexts.ts';

/** How many models a source offers. The names are in the tooltip. */
export function ModelCount({ models }: { models: readonly string[] }) {
  const t = useT();
  return (
    <small data-tip={models.join(t(modelsTexts.listSeparator)) || undefined}>
      {t(modelsTexts.modelCount, { n: models.length })}
    </small>
  );
}
