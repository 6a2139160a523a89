import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, Fact } from '#kit/ui/index.ts';
import { accountTexts as texts } from '../accountTexts.ts';
import { billingTimeFull } from './billingRange.ts';
import { billingAmountText, billingStatusText, type BillingRow } from './billingRows.ts';

export interface BillingRecordDialogProps {
  row: BillingRow;
  onClose: () => void;
}

/** One line of the history, written out. */
export function BillingRecordDialog({ row, onClose }: BillingRecordDialogProps) {
  const t = useT();
  const facts = [
    [texts.dItem, row.item],
    [texts.dDate, `${billingTimeFull(row.at)} UTC+8`],
    [texts.dAmount, `${billingAmountText(row)} USD`],
    [texts.colStatus, billingStatusText(row, t)],
  ] as const;
  return (
    <Dialog
      title={t(texts.detailTitle)}
      onClose={onClose}
      footer={
        <>
          <span className="sp" />
          <Button onClick={onClose}>{t(commonWords.close)}</Button>
        </>
      }
    >
      <dl className="bl-facts">
        {facts.map(([name, value]) => (
          <Fact key={name.en} label={t(name)}>
            {value}
          </Fact>
        ))}
      </dl>
    </Dialog>
  );
}
