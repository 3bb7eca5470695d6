import type { ComponentChildren, TargetedInputEvent, TargetedSubmitEvent } from "preact";
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { DialogForm } from "../../ui/dialog.js";
import { $ } from "../../ui/dom.js";
import { GROUPS_DIALOG_ID } from "./groups-view.js";
import { useRequest } from "./use-request.js";

/** Why the form can't be sent, or why sending it failed. */
export interface FormMessage {
  text: string;
  /** The name of the field to correct. */
  field?: string;
  /** Clears that field: its text can't be corrected, only typed again. */
  isFieldEmptied?: boolean;
  /** This isn't an error: the user is asked to confirm. */
  isQuestion?: boolean;
}

/** The values by field name. A checkbox is included only while it is ticked. */
export type FormValues = Readonly<Record<string, string>>;

interface GroupFormProps {
  title: ComponentChildren;
  text?: ComponentChildren;
  /** A button apart from the others. */
  aside?: ComponentChildren;
  /** The label of the button that leads back. */
  back?: string;
  onBack: () => unknown;
  /** The labels of the submit button, normally and while the request runs. */
  action: string;
  pendingAction?: string;
  isDangerous?: boolean;
  /** Set while the form's own button has to be used first. */
  isActionDisabled?: boolean;
  /** Returns what is already wrong while the user types, or "". */
  checkTyped?: (values: FormValues) => string;
  check?: (values: FormValues) => FormMessage | undefined;
  /** Returns why nothing was changed, or shows another view. */
  send: (values: FormValues) => Promise<FormMessage | void>;
  children?: ComponentChildren;
}

/** A view with something to fill in or to confirm. */
export function GroupForm(props: GroupFormProps) {
  const { title, text, back = "Cancel", onBack, action, pendingAction = action } = props;
  const { isBusy, request } = useRequest();
  const [message, setMessage] = useState<FormMessage>();
  const form = useRef<HTMLFormElement | null>(null);

  // A click beside the other views closes the dialog. Here, it would lose what the user has typed.
  useLayoutEffect(() => {
    const dialog = $<HTMLDialogElement>(GROUPS_DIALOG_ID);
    dialog.closedBy = "closerequest";
    return () => void (dialog.closedBy = "any");
  }, []);

  useLayoutEffect(() => {
    if (isBusy || !message?.field) return;
    const field = form.current!.elements.namedItem(message.field) as HTMLInputElement;
    if (message.isFieldEmptied) field.value = "";
    field.focus();
  }, [message, isBusy]);

  function showTypedProblem({ currentTarget }: TargetedInputEvent<HTMLFieldSetElement>): void {
    const text = props.checkTyped?.(readValues(currentTarget.querySelector("form")!));
    setMessage(text ? { text } : undefined);
  }

  async function submit(event: TargetedSubmitEvent<HTMLFormElement>): Promise<void> {
    event.preventDefault();
    form.current = event.currentTarget;
    const values = readValues(form.current);
    const obstacle = props.check?.(values);
    setMessage(obstacle);
    if (obstacle) return;
    await request(async () => setMessage((await props.send(values)) ?? undefined));
  }

  return (
    <fieldset disabled={isBusy} onInput={showTypedProblem}>
      <DialogForm
        id={GROUPS_DIALOG_ID}
        title={title}
        text={text}
        onSubmit={(event) => void submit(event)}
        actions={
          <>
            {props.aside}
            <button class="button" type="button" onClick={() => void onBack()}>
              {back}
            </button>
            <button
              class={props.isDangerous ? "button danger" : "button primary"}
              disabled={props.isActionDisabled}
            >
              {isBusy ? pendingAction : action}
            </button>
          </>
        }
      >
        {props.children}
        <p class={message?.isQuestion ? "messageLine" : "messageLine error"} role="alert">
          {message?.text}
        </p>
      </DialogForm>
    </fieldset>
  );
}

function readValues(form: HTMLFormElement): FormValues {
  return Object.fromEntries(new FormData(form)) as FormValues;
}
