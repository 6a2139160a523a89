/*
 * Draws the toggle for writing notes on a previewed page. It holds no state: whether it is pressed
 * and whether it can be used both come from the mode, and a click hands the opposite value back.
 */
import type { Ref } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Button, disabledClickProps, Icon } from '#kit/ui/index.ts';
import { previewTexts } from '../model/index.ts';
import type { AnnotationMode } from './useAnnotationMode.ts';

export interface AnnotateButtonProps {
  mode: AnnotationMode;
  ref?: Ref<HTMLButtonElement>;
}

export function AnnotateButton({ mode: { on, setOn, canAnnotate }, ref }: AnnotateButtonProps) {
  const t = useT();
  // While notes are not possible yet, the tip says so instead of explaining the button.
  return (
    <Button
      ref={ref}
      variant="ghost"
      size="sm"
      className="tip-up pv-an"
      aria-pressed={on}
      aria-label={t(previewTexts.annotate)}
      data-tip={t(canAnnotate ? previewTexts.annotateTip : previewTexts.annotateWait)}
      {...disabledClickProps(!canAnnotate, () => setOn(!on))}
    >
      <Icon name="annotate" size={14} />
      <span>{t(previewTexts.annotate)}</span>
    </Button>
  );
}
