// Registers an alias for the open wallet: name and price, confirmation, result.
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { confirmWithPassword } from "../../lib/session/password-confirm.js";
import { $, submitOnEnter } from "../../lib/ui/dom.js";
import { renderDialog } from "../../lib/ui/show-dialog.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { refuseDuringPayment } from "../session/close-question.js";
import { currentSession, currentWallet, state } from "../state.js";
import { checkName, validateAliasName, type NameCheck } from "./name-check.js";
import { canRegister } from "./own-alias.js";
import {
  ConfirmStep,
  DIALOG_ID,
  NameStep,
  type PricedRegistration,
  ResultStep,
  SubmittingStep,
} from "./register-steps.js";
import { submitRegistration, type RegistrationResult } from "./registration.js";

type Step =
  | { at: "form" }
  | { at: "confirm" | "submitting"; registration: PricedRegistration }
  | { at: "result"; registration: PricedRegistration; result: RegistrationResult };

const TYPING_PAUSE_MS = 350;

let openings = 0;

/** `onEnd` is called when a registration has ended, whatever its outcome. */
export function openAliasRegisterDialog(onEnd: () => void): void {
  if (!canRegister()) return;
  // A new key resets the dialog's state.
  const dialog = renderDialog(<RegisterDialog key={`${++openings}`} onEnd={onEnd} />, DIALOG_ID);
  submitOnEnter(dialog);
  dialog.showModal();
}

function RegisterDialog({ onEnd }: { onEnd: () => void }) {
  const [typed, setTyped] = useState("");
  const [check, setCheck] = useState<NameCheck>({});
  const [step, setStep] = useState<Step>({ at: "form" });
  /** Only the answer for the latest text counts. */
  const lookup = useRef(0);

  // The button that led here is gone, and the focus with it. The paying button never gets the focus,
  // so that Enter alone can't pay.
  useLayoutEffect(() => {
    $(DIALOG_ID).querySelector<HTMLElement>("input, #btnAliasRegBack, .primary")?.focus();
  }, [step.at]);

  function look(text: string): void {
    const own = ++lookup.current;
    setTyped(text.toLowerCase());
    if (!text) return setCheck({});
    const answer = validateAliasName(text);
    if (!answer.ok) return setCheck({ status: { state: "invalid", text: answer.error } });
    setCheck({ status: { state: "resolving", text: `Checking @${answer.name}…` } });
    setTimeout(() => {
      if (own === lookup.current) void ask(answer.name, own);
    }, TYPING_PAUSE_MS);
  }

  async function ask(name: string, own: number): Promise<void> {
    const answer = await checkName(name);
    if (own === lookup.current) setCheck(answer);
  }

  function review(): void {
    const { name, cost } = check.offer!;
    const { walletAddress: address } = state;
    setStep({ at: "confirm", registration: { name, cost, address, isCurrent: currentSession() } });
  }

  async function register(registration: PricedRegistration): Promise<void> {
    // A payment that was sent before a lock may still be under way.
    if (refuseDuringPayment() || !(await confirmWithPassword(currentWallet))) return;
    setStep({ at: "submitting", registration });
    const result = await submitRegistration(registration);
    setStep({ at: "result", registration, result });
    onEnd();
  }

  const showForm = () => setStep({ at: "form" });

  return (
    <dialog
      id={DIALOG_ID}
      class="wide"
      aria-labelledby={`${DIALOG_ID}Title`}
      // Closing the dialog would look like a way to stop the registration.
      closedby={step.at === "submitting" ? "none" : "closerequest"}
    >
      {step.at === "form" && (
        <NameStep typed={typed} check={check} onInput={look} onContinue={review} />
      )}
      {step.at === "confirm" && (
        <ConfirmStep
          registration={step.registration}
          onBack={showForm}
          onConfirm={() =>
            void runSingleFlight("register-alias", () => register(step.registration))
          }
        />
      )}
      {step.at === "submitting" && <SubmittingStep name={step.registration.name} />}
      {step.at === "result" && <ResultStep {...step} onRetry={showForm} />}
    </dialog>
  );
}
