// A list that may have thousands of rows. They are drawn when they come near the visible part, because drawing all
// of them at once would take seconds.
import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef, useState } from "preact/hooks";

interface LongListProps<Entry> {
  entries: Entry[];
  /** The usual height of a row. */
  rowHeightPx: number;
  /** Returns a list item with a key. */
  drawRow: (entry: Entry) => ComponentChildren;
}

interface GapProps {
  heightPx: number;
  /** The gap is about to become visible. */
  onNear: () => void;
}

const GROUP_SIZE = 50;
const NEAR = "1000px";

export function LongList<Entry>({ entries, ...rows }: LongListProps<Entry>) {
  const starts = Array.from(
    { length: Math.ceil(entries.length / GROUP_SIZE) },
    (_, at) => at * GROUP_SIZE,
  );
  return (
    <ul>
      {starts.map((start) => (
        <RowGroup
          key={start}
          entries={entries.slice(start, start + GROUP_SIZE)}
          isFirst={start === 0}
          {...rows}
        />
      ))}
    </ul>
  );
}

function RowGroup<Entry>(props: LongListProps<Entry> & { isFirst: boolean }) {
  const { entries, rowHeightPx, drawRow, isFirst } = props;
  const [isDrawn, setDrawn] = useState(isFirst);
  if (isDrawn) return <>{entries.map(drawRow)}</>;
  return <Gap heightPx={entries.length * rowHeightPx} onNear={() => setDrawn(true)} />;
}

function Gap({ heightPx, onNear }: GapProps) {
  const gap = useRef<HTMLLIElement>(null);
  useLayoutEffect(() => {
    const watcher = new IntersectionObserver(
      ([entry]) => {
        if (entry?.isIntersecting) onNear();
      },
      { scrollMargin: NEAR },
    );
    watcher.observe(gap.current!);
    return () => watcher.disconnect();
  }, []);
  return <li ref={gap} aria-hidden="true" style={{ height: `${heightPx}px` }} />;
}
