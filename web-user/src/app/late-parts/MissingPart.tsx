import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Dialog, DialogActions, type ButtonLook } from '#kit/ui/index.ts';
import { uiErrorText } from '../services/errorText.ts';
import { CodeGoneError, pageReloader } from './loadCode.ts';
import './MissingPart.css';

export interface MissingPartProps {
  /** Why it couldn't be loaded. */
  error: unknown;
  isRetrying: boolean;
  onRetry: () => void;
}

/** In place of a part of the page. */
export function MissingPart(props: MissingPartProps) {
  return (
    <div className="part-missing">
      <Banner tone="danger" action={<WayOn {...props} variant="plain" size="sm" />}>
        {uiErrorText(props.error)}
      </Banner>
    </div>
  );
}

/** In place of a sheet over the page. */
export function MissingSheet({ onClose, ...props }: MissingPartProps & { onClose: () => void }) {
  const t = useT();
  return (
    <Dialog
      title={uiErrorText(props.error)}
      onClose={onClose}
      footer={
        <DialogActions cancelText={t(commonWords.close)} onCancel={onClose}>
          <WayOn {...props} variant="primary" />
        </DialogActions>
      }
    />
  );
}

/** In place of what the page is of use without. */
export function NothingMissing() {
  return null;
}

/** Reloads a page that is out of date, and tries again otherwise. */
export function WayOn({ error, isRetrying, onRetry, ...look }: MissingPartProps & ButtonLook) {
  const t = useT();
  const isGone = error instanceof CodeGoneError;
  return (
    <Button {...look} busy={isRetrying} onClick={isGone ? () => pageReloader.reload() : onRetry}>
      {t(isGone ? commonWords.refresh : commonWords.retry)}
    </Button>
  );
}
