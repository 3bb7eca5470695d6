import type { ComponentChildren } from "preact";

export interface SummaryRow {
  label: string;
  value?: ComponentChildren;
  /** Of the element with the value. */
  id?: string;
  /** Of the whole row, where a script shows and hides it; it starts hidden. */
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

/** Names and their values, one a line. */
export function Summary({ rows }: { rows: SummaryRow[] }) {
  return (
    <dl class="summary">
      <SummaryRows rows={rows} />
    </dl>
  );
}
