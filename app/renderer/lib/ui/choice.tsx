interface ChoiceProps {
  id?: string;
  label: string;
  /** The name of the attribute with each button's value, as in "data-theme-value". */
  attribute: `data-${string}`;
  options: ChoiceOption[];
  /** In static markup this one starts pressed; after that, the page moves `aria-pressed`. */
  chosen?: string;
  onChoose?: (value: string) => void;
}

interface ChoiceOption {
  value: string;
  label: string;
  title?: string;
}

/** A few alternatives side by side, one of them pressed. */
export function Choice({ id, label, attribute, options, chosen, onChoose }: ChoiceProps) {
  return (
    <div id={id} class="choice" role="group" aria-label={label}>
      {options.map((option) => (
        <button
          type="button"
          title={option.title}
          aria-pressed={option.value === chosen}
          onClick={onChoose && (() => onChoose(option.value))}
          {...{ [attribute]: option.value }}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
