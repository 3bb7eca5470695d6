interface ChoiceProps {
  id?: string;
  label: string;
  /** The name of the attribute with each button's value, as in "data-theme-value". */
  attribute: `data-${string}`;
  options: { value: string; label: string }[];
  /** Pressed at load; later the page moves `aria-pressed`. */
  chosen?: string;
}

/** A few alternatives side by side, one of them pressed. */
export function Choice({ id, label, attribute, options, chosen }: ChoiceProps) {
  return (
    <div id={id} class="choice" role="group" aria-label={label}>
      {options.map((option) => (
        <button
          type="button"
          aria-pressed={option.value === chosen}
          {...{ [attribute]: option.value }}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
