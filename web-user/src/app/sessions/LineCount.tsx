/** How many lines were added and removed. */
export interface LineCounts {
  add: number;
  del: number;
}

export interface LineCountProps extends LineCounts {
  /** Also says that no line was removed. */
  always?: boolean;
}

/** The same in words, for names. */
export function lineCountText({ add, del }: LineCounts): string {
  return del > 0 ? `+${add} −${del}` : `+${add}`;
}

export function LineCount({ add, del, always = false }: LineCountProps) {
  return (
    <>
      <span className="ar-add">+{add}</span>
      {(always || del > 0) && (
        <>
          {' '}
          <span className="ar-del">−{del}</span>
        </>
      )}
    </>
  );
}
