interface ProgressLineProps {
  id: string;
  /** What takes its time. */
  text: string;
}

/** Something of unknown length is under way. Hidden until the page starts it. */
export function ProgressLine({ id, text }: ProgressLineProps) {
  return (
    <p id={id} class="progressLine" role="status" hidden>
      <span class="spinner" />
      {text}
    </p>
  );
}
