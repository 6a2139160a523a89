import { useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions, Icon } from '#kit/ui/index.ts';
import { ultraConfirmTexts as texts } from './effortTexts.ts';

export interface UltraConfirmProps {
  isOnSubscription?: boolean;
  onCancel: () => void;
  /** Told whether the user wants no more questions for this task. */
  onConfirm: (skipsNext: boolean) => void;
}

/** Asks before a task uses two to three times as much. */
export function UltraConfirm({ isOnSubscription, onCancel, onConfirm }: UltraConfirmProps) {
  const t = useT();
  /** The way out has the focus first: Enter alone must not turn it on. */
  const cancel = useRef<HTMLButtonElement>(null);
  const [skipsNext, setSkipsNext] = useState(false);

  const figures = [
    { figure: texts.usage, note: texts.usageNote },
    { figure: texts.time, note: texts.timeNote },
    isOnSubscription
      ? { figure: texts.plan, note: texts.planNote }
      : { figure: texts.balance, note: texts.balanceNote },
  ];
  return (
    <Dialog
      title={t(texts.title)}
      titleBadge={<Icon name="magic" className="effort-ultra" />}
      desc={t(texts.desc)}
      closable
      onClose={onCancel}
      initialFocus={cancel}
      footer={
        <DialogActions cancelRef={cancel} onCancel={onCancel}>
          <Button variant="primary" onClick={() => onConfirm(skipsNext)}>
            {t(texts.confirm)}
          </Button>
        </DialogActions>
      }
    >
      <ul className="ultra-figures">
        {figures.map(({ figure, note }) => (
          <li key={note.en}>
            <b>{t(figure)}</b>
            <small>{t(note)}</small>
          </li>
        ))}
      </ul>
      <label className="ultra-skip">
        <input
          type="checkbox"
          checked={skipsNext}
          onChange={(event) => setSkipsNext(event.target.checked)}
        />
        {t(texts.skip)}
      </label>
    </Dialog>
  );
}
