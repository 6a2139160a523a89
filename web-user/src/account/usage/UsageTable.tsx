import { uiErrorText } from '#app/services/errorText.ts';
import type { AsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, LoadingIndicator, SettingsSection } from '#kit/ui/index.ts';
import { CardTable } from '../CardTable.tsx';
import { usageTexts as texts } from './usageTexts.ts';

export interface UsageRow {
  id: string;
  name: string;
  /** The whole name, where it is longer. */
  tip?: string;
  value: string;
  valueTip?: string;
  isWarning?: boolean;
}

export interface UsageTableProps<Entry> {
  title: string;
  /** Headings of the name and of the value. */
  columns: readonly [string, string];
  entries: readonly Entry[] | undefined;
  rowOf: (entry: Entry) => UsageRow;
  source?: Pick<AsyncData<unknown>, 'error' | 'loading' | 'reload'>;
}

const NO_ENTRIES: readonly never[] = [];

export function UsageTable<Entry>({
  title,
  columns: [name, value],
  entries,
  rowOf,
  source,
}: UsageTableProps<Entry>) {
  const t = useT();

  function noteInPlace() {
    if (source && source.error !== undefined) {
      return (
        <>
          <span role="alert">{t(texts.loadFailed, { msg: uiErrorText(source.error) })}</span>
          <Button
            variant="bare"
            className="link"
            busy={source.loading}
            onClick={() => void source.reload()}
          >
            {t(commonWords.retry)}
          </Button>
        </>
      );
    }
    if (!entries) return <LoadingIndicator label={t(commonWords.loadingEllipsis)} />;
    return entries.length === 0 && t(texts.noUsage);
  }

  return (
    <>
      <SettingsSection title={title} />
      <CardTable
        label={title}
        className="us-tbl"
        columns={[{ label: name }, { label: value, isAmount: true }]}
        rows={entries ?? NO_ENTRIES}
        note={noteInPlace()}
        renderRow={(entry, tabIndex) => {
          const row = rowOf(entry);
          return (
            <tr key={row.id}>
              <td>
                <span className="cut" data-tip={row.tip ?? row.name} tabIndex={tabIndex}>
                  {row.name}
                </span>
              </td>
              <td className="r" data-tip={row.valueTip}>
                <span className={row.isWarning ? 'us-warn' : undefined}>{row.value}</span>
              </td>
            </tr>
          );
        }}
      />
    </>
  );
}
