interface ProgressLineProps {
  id: string;
  text: string;
}

/** Shows that something of unknown duration is under way. Hidden until the page shows it. */
export function ProgressLine({ id, text }: ProgressLineProps) {
  return (
    <p id={id} class="progressLine" role="status" hidden>
      <span class="spinner" />
      {text}
    </p>
  );
}
