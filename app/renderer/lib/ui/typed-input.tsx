import type { PartialInputHTMLAttributes, Ref } from "preact";
import { useImperativeHandle, useLayoutEffect, useRef } from "preact/hooks";

type Attributes = Omit<PartialInputHTMLAttributes<HTMLInputElement>, "value" | "type">;

interface TypedInputProps extends Attributes {
  value: string;
  /** Called with the text after each change. */
  onType: (text: string) => void;
  inputRef?: Ref<HTMLInputElement>;
}

/** A field that is rendered again while the user types in it. The cursor stays in place. */
export function TypedInput({ value, onType, inputRef, ...rest }: TypedInputProps) {
  // The allowed attributes depend on the input's type, so `rest` can't be typed exactly.
  const attributes: object = rest;
  const field = useRef<HTMLInputElement>(null);
  useImperativeHandle(inputRef, () => field.current!, []);
  useLayoutEffect(() => {
    const input = field.current!;
    if (input.value === value) return;
    const { selectionStart, selectionEnd } = input;
    const lengthened = value.length - input.value.length;
    // Text is only added or removed before the cursor.
    const move = (place: number | null) => place && Math.max(place + lengthened, 0);
    input.value = value;
    input.setSelectionRange(move(selectionStart), move(selectionEnd));
  });
  return (
    <input
      ref={field}
      type="text"
      autocomplete="off"
      spellcheck={false}
      onInput={({ currentTarget }) => onType(currentTarget.value)}
      {...attributes}
    />
  );
}
