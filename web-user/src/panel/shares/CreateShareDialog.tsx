/*
 * Creates a share link in two steps that take each other's place. The form checks the days, sends
 * the request and stays open with an error if it fails. On success its result moves into the state
 * of `CreateShareDialog`, which from then on renders the dialog with the link. The link is kept in
 * that state alone, so closing the dialog drops it.
 */
import type { Share, ShareScope, ShareTarget } from '@qd/contracts/share.ts';
import { useId, useState, type SyntheticEvent } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  copyResultTexts,
  Dialog,
  DialogActions,
  Field,
  Input,
  Select,
  useCopy,
} from '#kit/ui/index.ts';
import { createShare } from './createShare.ts';
import { PreviewErrorNotice } from './PreviewErrorNotice.tsx';
import { SHARE_SCOPES } from './shareLabels.ts';
import './shares.css';
import { shareTexts as texts } from './shareTexts.ts';

export interface CreateShareDialogProps {
  target: ShareTarget;
  /** Names the target. */
  label: string;
  onClose: () => void;
  /**
   * Called as soon as the link exists, with the dialog still open. A parent that unmounts the
   * dialog here would take the link away before it can be copied.
   */
  onCreated?: () => void;
}

interface CreatedShare {
  share: Share;
  /**
   * The number entered in the form, kept beside the answer because the second dialog states the
   * expiry from it.
   */
  days: number;
}

/** Makes a link to a site or file, and shows it: the only time that it can be seen. */
export function CreateShareDialog({ target, label, onClose, onCreated }: CreateShareDialogProps) {
  // Undefined while the form is shown. Nothing sets it back, so a further link needs a newly
  // mounted dialog.
  const [created, setCreated] = useState<CreatedShare>();
  if (created) return <CreatedDialog {...created} label={label} onClose={onClose} />;
  return (
    <FormDialog
      target={target}
      label={label}
      onClose={onClose}
      onCreated={(result) => {
        setCreated(result);
        onCreated?.();
      }}
    />
  );
}

interface FormDialogProps extends Omit<CreateShareDialogProps, 'onCreated'> {
  onCreated: (created: CreatedShare) => void;
}

function FormDialog({ target, label, onClose, onCreated }: FormDialogProps) {
  const t = useT();
  const { api } = useAppServices();
  // Ties the submit button to the form, since the button sits in the dialog's footer, outside the
  // form element.
  const formId = useId();
  const [scope, setScope] = useState<ShareScope>('link');
  // Kept as text, so that the field may be empty or half typed. It becomes a number only on
  // submit.
  const [daysText, setDaysText] = useState('7');
  const [isInvalid, setInvalid] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<unknown>();

  async function create(event: SyntheticEvent): Promise<void> {
    event.preventDefault();
    // A second submit during the request would create a second link.
    if (isBusy) return;
    const days = parseDays(daysText);
    // Also clears the message of an earlier attempt once the number is valid.
    setInvalid(days === undefined);
    if (days === undefined) return;

    setBusy(true);
    setError(undefined);
    try {
      onCreated({ share: await createShare(api, target, { scope, days }), days });
    } catch (failure) {
      // Scope and days keep their values, so the user can try again at once.
      setError(failure);
    } finally {
      setBusy(false);
    }
  }

  // The link can be seen only once, in the answer.
  const close = () => {
    // Cancel and the dialog's own closing both come through here, so neither works until the
    // request has ended.
    if (!isBusy) onClose();
  };
  return (
    <Dialog
      title={t(texts.share)}
      desc={<b>{label}</b>}
      onClose={close}
      footer={
        <DialogActions isBusy={isBusy} onCancel={close}>
          <Button variant="primary" type="submit" form={formId} busy={isBusy}>
            {t(texts.createLink)}
          </Button>
        </DialogActions>
      }
    >
      <form id={formId} className="share-form" noValidate onSubmit={create}>
        <div className="qd-fld">
          <span className="qd-fld__label">{t(texts.whoCanAccess)}</span>
          <Select
            aria-label={t(texts.whoCanAccess)}
            value={scope}
            options={SCOPES.map((value) => ({ value, label: t(SHARE_SCOPES[value]) }))}
            onChange={setScope}
          />
          {scope === 'public' && <small className="qd-fld__msg">{t(texts.publicNote)}</small>}
        </div>
        <Field
          label={t(texts.expiryDays)}
          hint={t(texts.expiryHint)}
          error={isInvalid && t(texts.expiryInvalid)}
        >
          <Input
            type="number"
            min={1}
            max={30}
            value={daysText}
            onChange={(event) => setDaysText(event.target.value)}
          />
        </Field>
      </form>
      {error !== undefined && <PreviewErrorNotice error={error} />}
    </Dialog>
  );
}

/**
 * The options appear in the order of the keys in `SHARE_SCOPES`, so a scope added there appears in
 * the form too.
 */
const SCOPES = Object.keys(SHARE_SCOPES) as ShareScope[];

/** A whole number from 1 to 30. */
function parseDays(text: string): number | undefined {
  // The form has `noValidate`, so the input's `min` and `max` don't stop a submit and this check
  // decides. Empty text becomes 0 and fails the lower bound, `2.5` isn't whole, and text that is
  // no number gives NaN. `1e1` passes as 10.
  const days = Number(text);
  return Number.isInteger(days) && days >= 1 && days <= 30 ? days : undefined;
}

interface CreatedDialogProps extends CreatedShare {
  label: string;
  onClose: () => void;
}

function CreatedDialog({ share, days, label, onClose }: CreatedDialogProps) {
  const t = useT();
  const { clipboard } = useAppServices().platform;
  // Writes through the platform's clipboard. `state` is `idle` until a copy is tried; after that
  // the button's label tells the result.
  const { state, copy } = useCopy({ copy: (text) => clipboard.writeText(text) });
  // Without a URL in the answer the field is empty, and the copy button does nothing, as it tests
  // `url` first.
  const { scope, share_url: url = '' } = share;
  return (
    <Dialog
      title={label}
      desc={`${t(SHARE_SCOPES[scope])} · ${t(texts.expiresIn, { n: days })}`}
      onClose={onClose}
      footer={
        <>
          <span className="sp" />
          <Button onClick={onClose}>{t(commonWords.done)}</Button>
          <Button variant="primary" onClick={() => void (url && copy(url))}>
            {t(state === 'idle' ? texts.copyLink : copyResultTexts[state])}
          </Button>
        </>
      }
    >
      <Field label={t(texts.linkLabel)} hint={t(texts.copyNow)}>
        <Input
          aria-label={t(texts.shareLink)}
          mono
          readOnly
          value={url}
          onFocus={(event) => event.target.select()}
        />
      </Field>
    </Dialog>
  );
}
