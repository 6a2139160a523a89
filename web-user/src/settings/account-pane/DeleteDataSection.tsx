import { useId, useState } from 'react';
import { accountTexts as texts } from '#account/accountTexts.ts';
import { cloudServerTexts } from '#account/cloudServerTexts.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, SettingsSection } from '#kit/ui/index.ts';
import { DeleteDataDialog } from './DeleteDataDialog.tsx';

/** The way to leave: everything goes but the account. */
export function DeleteDataSection() {
  const t = useT();
  const noticeId = useId();
  const [isOpen, setIsOpen] = useState(false);
  // Survives the dialog: what is deleted isn't deleted again.
  const [isDeleted, setIsDeleted] = useState(false);
  return (
    <>
      <SettingsSection title={t(texts.delSection)} />
      <div className="sgroup">
        <div className="srow">
          <span className="tx">
            <small id={noticeId}>
              {t(texts.delNotice, { computer: t(cloudServerTexts.cloudServer) })}
            </small>
          </span>
          <span className="row-acts">
            <Button variant="danger" aria-describedby={noticeId} onClick={() => setIsOpen(true)}>
              {t(texts.delOpen)}
            </Button>
          </span>
        </div>
      </div>
      {isOpen && (
        <DeleteDataDialog
          isDeleted={isDeleted}
          onDeleted={() => setIsDeleted(true)}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}
