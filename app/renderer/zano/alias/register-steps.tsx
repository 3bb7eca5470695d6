// What the dialog shows at each step of an alias registration.
import { DialogForm } from "../../lib/ui/dialog.js";
import { $ } from "../../lib/ui/dom.js";
import { TextField } from "../../lib/ui/fields.js";
import { Summary } from "../../lib/ui/summary.js";
import { EXPLORER_TX_URL, KEEP_WORDS_TEXT } from "../constants.js";
import { showWaysToZano } from "../swap/index.js";
import { earlierRegistrationWarning } from "./earlier-registrations.js";
import type { AliasCost, NameCheck } from "./name-check.js";
import type { Registration, RegistrationResult } from "./registration.js";

/** A registration with the price that the user has seen. */
export interface PricedRegistration extends Registration {
  cost: AliasCost;
}

interface NameStepProps {
  typed: string;
  check: NameCheck;
  onInput: (text: string) => void;
  onContinue: () => void;
}

interface ConfirmStepProps {
  registration: PricedRegistration;
  onBack: () => void;
  onConfirm: () => void;
}

interface ResultStepProps {
  registration: PricedRegistration;
  result: RegistrationResult;
  onRetry: () => void;
}

export const DIALOG_ID = "aliasRegisterDialog";

const UNKNOWN_TEXT =
  "The wallet did not confirm this registration, so it may have gone through. Check History for it, and try again later only if it is not there.";

export function NameStep({ typed, check, onInput, onContinue }: NameStepProps) {
  const { status, offer } = check;
  const inZano = (amount?: string) => (amount ? `${amount} ZANO` : "—");
  return (
    <DialogForm
      id={DIALOG_ID}
      title="Register a Zano alias"
      text={`A short name that people can send to, in place of your long Zx… address. ${KEEP_WORDS_TEXT}`}
      actions={
        <>
          <button id="btnAliasRegCancel" class="button">
            Cancel
          </button>
          <button
            id="btnAliasRegContinue"
            class="button primary"
            type="button"
            disabled={!offer}
            onClick={onContinue}
          >
            Continue
          </button>
        </>
      }
    >
      <TextField
        id="aliasRegInput"
        label="Alias"
        placeholder="yourname"
        autocapitalize="off"
        value={typed}
        onInput={({ currentTarget }) => onInput(currentTarget.value)}
        hint={
          <span id="aliasRegStatus" class="aliasStatus" data-state={status?.state} role="status">
            {status?.text}
          </span>
        }
      />
      <Summary
        rows={[
          { label: "Burn", id: "aliasRegCostBurn", value: inZano(offer?.cost.reward) },
          { label: "Network fee", id: "aliasRegCostFee", value: inZano(offer?.cost.fee) },
          {
            label: "Total",
            id: "aliasRegCostTotal",
            value: inZano(offer?.cost.total),
            isTotal: true,
          },
        ]}
      />
      <EarlierRegistrations />
    </DialogForm>
  );
}

export function ConfirmStep({ registration, onBack, onConfirm }: ConfirmStepProps) {
  const { name, address, cost } = registration;
  return (
    <DialogForm
      id={DIALOG_ID}
      title="Confirm registration"
      actions={
        <>
          <button id="btnAliasRegBack" class="button" type="button" onClick={onBack}>
            Back
          </button>
          <button
            id="btnAliasRegSubmit"
            class="button primary"
            type="button"
            data-busy-disable
            onClick={onConfirm}
          >
            Confirm & register
          </button>
        </>
      }
    >
      <p id="aliasRegConfirmName" class="amount">
        @{name}
      </p>
      <div class="labelled">
        <h3>Address</h3>
        <p id="aliasRegConfirmAddress" class="mono">
          {address}
        </p>
      </div>
      <div class="labelled">
        <h3>Cost</h3>
        <p id="aliasRegConfirmCost" class="figures">
          {`${cost.total} ZANO  (burn ${cost.reward} + fee ${cost.fee})`}
        </p>
      </div>
      <EarlierRegistrations />
    </DialogForm>
  );
}

function EarlierRegistrations() {
  const warning = earlierRegistrationWarning();
  if (!warning) return null;
  return (
    <p class="notice" role="alert">
      {warning}
    </p>
  );
}

/** Looks like a payment being sent. */
export function SubmittingStep({ name }: { name: string }) {
  return (
    <div class="sendStatusBody" data-state="sending">
      <span class="spinner" />
      <h2 id={`${DIALOG_ID}Title`}>Registering @{name}…</h2>
      <p class="muted" role="status">
        Broadcasting to the Zano network. This usually takes a few seconds.
      </p>
    </div>
  );
}

export function ResultStep({ registration, result, onRetry }: ResultStepProps) {
  const { name, cost } = registration;
  switch (result.outcome) {
    case "submitted":
      return <Submitted name={name} txId={result.txId} />;
    case "registered":
      return <Notice title="Alias registered" text={`@${name} is registered to this wallet.`} />;
    case "unknown":
      return <Notice title="Registration not confirmed" text={UNKNOWN_TEXT} />;
    case "noMoney":
      return <NoMoney reward={cost.reward} />;
    case "refused":
      return <Refused reason={result.reason} onRetry={onRetry} />;
  }
}

function Submitted({ name, txId }: { name: string; txId: string }) {
  return (
    <DialogForm
      id={DIALOG_ID}
      title="Registration submitted"
      actions={
        <>
          <a class="button" href={EXPLORER_TX_URL + txId} target="_blank">
            View on explorer
          </a>
          <button class="button primary">Done</button>
        </>
      }
    >
      <p class="amount">@{name}</p>
      <p>
        Confirming this takes a few minutes. Share the name only once Settings shows it as
        registered.
      </p>
      <div class="labelled">
        <h3>Transaction</h3>
        <p class="mono">{txId}</p>
      </div>
    </DialogForm>
  );
}

function Notice({ title, text }: { title: string; text: string }) {
  return (
    <DialogForm
      id={DIALOG_ID}
      title={title}
      text={text}
      actions={<button class="button primary">Close</button>}
    />
  );
}

function NoMoney({ reward }: { reward: string }) {
  const getZano = () => {
    $<HTMLDialogElement>(DIALOG_ID).close();
    showWaysToZano();
  };
  return (
    <DialogForm
      id={DIALOG_ID}
      title="Not enough ZANO"
      text={`Registering an alias burns ${reward} ZANO plus a small network fee, and your wallet doesn't have enough ZANO to cover it yet.`}
      actions={
        <>
          <button class="button">Close</button>
          <button id="btnAliasRegGetZano" class="button primary" type="button" onClick={getZano}>
            Get ZANO
          </button>
        </>
      }
    >
      <p>
        You can use the wallet's built-in External Swap to onboard into ZANO from BTC, ETH, USDT, or
        another asset — once the swap settles, come back here to register your alias.
      </p>
    </DialogForm>
  );
}

function Refused({ reason, onRetry }: { reason: string; onRetry: () => void }) {
  return (
    <DialogForm
      id={DIALOG_ID}
      title="Registration failed"
      actions={
        <>
          <button class="button">Close</button>
          <button class="button primary" type="button" onClick={onRetry}>
            Try again
          </button>
        </>
      }
    >
      <p class="error">{reason}</p>
    </DialogForm>
  );
}
