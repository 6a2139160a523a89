import type { ModelConfig } from '@qd/contracts/models.ts';
import type { TextTemplate } from '@qd/core/text.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { ByokSheet } from './key-sheet/index.ts';
import { modelsTexts as texts } from './modelsTexts.ts';
import { BalanceModelsSheet, PlusModelsSheet } from './platform-source/index.ts';
import { sourcesOf } from './sourcesOf.ts';
import type { HeldModelConfig } from './useModelConfig.ts';
import type { SourceSheetState } from './useSourceSheet.ts';

export interface SourceSheetsProps {
  sheet: SourceSheetState;
  config: ModelConfig;
  held: HeldModelConfig;
}

/** The sheet in which a source is being changed, if one is. */
export function SourceSheets({ sheet, config, held }: SourceSheetsProps) {
  const t = useT();
  const push = useToast();
  const { current, close } = sheet;
  const { managedKey, hasBalance } = sourcesOf(config);

  function finish(text: TextTemplate, saved?: ModelConfig): void {
    close();
    push(t(text));
    if (saved) held.applyConfig(saved);
    else void held.reload();
  }

  if (current?.kind === 'key') {
    const { editing } = current;
    return (
      <ByokSheet
        editing={editing}
        onClose={close}
        onSaved={() => finish(editing ? texts.keySaved : texts.keyAdded)}
      />
    );
  }
  if (current?.kind === 'plus' && managedKey) {
    return (
      <PlusModelsSheet
        managedKey={managedKey}
        onClose={close}
        onSaved={(isReset) => finish(isReset ? texts.defaultsRestored : texts.ownModelsSaved)}
      />
    );
  }
  if (current?.kind === 'balance' && hasBalance) {
    return (
      <BalanceModelsSheet
        config={config}
        onClose={close}
        onSaved={(saved, isReset) =>
          finish(isReset ? texts.recommendedRestored : texts.ownModelsSaved, saved)
        }
        onSourceDisabled={() => {
          close();
          push(t(texts.balanceSourceOff), { error: true });
          void held.reload();
        }}
      />
    );
  }
  return null;
}
