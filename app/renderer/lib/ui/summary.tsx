import type { ComponentChildren } from "preact";

export interface SummaryRow {
  label: string;
  value?: ComponentChildren;
  /** The id of the element with the value. */
  id?: string;
  /** The id of the row, if a script shows and hides it. Such a row starts hidden. */
  rowId?: string;
  isTotal?: boolean;
}

/** The rows alone, to be rendered into a `dl` of the class `summary`. */
export function SummaryRows({ rows }: { rows: SummaryRow[] }) {
  return (
    <>
      {rows.map(({ label, value = "—", id, rowId, isTotal }) => (
        <div id={rowId} class={isTotal ? "total" : undefined} hidden={rowId !== undefined}>
          <dt>{label}</dt>
          <dd id={id}>{value}</dd>
        </div>
      ))}
    </>
  );
}

/** Labels and their values, one pair per line. */
export function Summary({ rows }: { rows: SummaryRow[] }) {
  return (
    <dl class="summary">
      <SummaryRows rows={rows} />
    </dl>
  );
}
