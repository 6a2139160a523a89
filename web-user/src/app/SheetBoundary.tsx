import { Suspense, type ReactNode } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions } from '#kit/ui/index.ts';
import { ErrorBoundary } from './ErrorBoundary.tsx';
import { pageReloader } from './late-parts/index.ts';
import { noticeTexts } from './notices/index.ts';

export interface SheetBoundaryProps {
  onClose: () => void;
  /** A sheet, whose code may still have to be loaded. */
  children: ReactNode;
}

/** Around a sheet over any page: where it can't be shown, the page below stays as it is. */
export function SheetBoundary({ onClose, children }: SheetBoundaryProps) {
  return (
    <ErrorBoundary resetKey="" fallback={<SheetFailure onClose={onClose} />}>
      <Suspense>{children}</Suspense>
    </ErrorBoundary>
  );
}

function SheetFailure({ onClose }: Pick<SheetBoundaryProps, 'onClose'>) {
  const t = useT();
  return (
    <Dialog
      title={t(noticeTexts.needsRefresh)}
      onClose={onClose}
      footer={
        <DialogActions cancelText={t(commonWords.close)} onCancel={onClose}>
          <Button variant="primary" onClick={() => pageReloader.reload()}>
            {t(noticeTexts.refresh)}
          </Button>
        </DialogActions>
      }
    />
  );
}
