import type { PartialInputHTMLAttributes, Ref } from "preact";
import { useImperativeHandle, useLayoutEffect, useRef } from "preact/hooks";

type Attributes = Omit<PartialInputHTMLAttributes<HTMLInputElement>, "value" | "type">;

interface TypedInputProps extends Attributes {
  value: string;
  /** Gets the text after each change. */
  onType: (text: string) => void;
  inputRef?: Ref<HTMLInputElement>;
}

/** A field that is drawn anew while the user types in it: the cursor stays where it is. */
export function TypedInput({ value, onType, inputRef, ...rest }: TypedInputProps) {
  // What an input accepts depends on its type, which leaves open what the rest may be.
  const attributes: object = rest;
  const field = useRef<HTMLInputElement>(null);
  useImperativeHandle(inputRef, () => field.current!, []);
  useLayoutEffect(() => {
    const input = field.current!;
    if (input.value === value) return;
    const { selectionStart, selectionEnd } = input;
    const lengthened = value.length - input.value.length;
    // What is taken out or added stands before the cursor.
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
