// Names the payments with an unknown outcome above the history of the wallet that made them.
import { render } from "preact";
import { shortenAddress } from "../addresses/shorten-address.js";
import { TippedAddress } from "../addresses/tipped-address.js";
import { clockText } from "../amounts/time-text.js";
import { createLogger } from "../logger.js";
import type { Session, WalletHolder } from "../session/session.js";
import { $ } from "../ui/dom.js";
import {
  dismissUnknownSend,
  listUnknownSends,
  type RecordedSend,
  onUnknownSendsChange,
} from "./send-attempts.js";

interface UnknownSendsPage {
  state: WalletHolder;
  session: Pick<Session, "isUnlocked" | "onSessionChange">;
}

const log = createLogger("send");

/** Their place in the history's card. */
export function UnknownSends() {
  return <ul id="unknownSends" aria-label="Payments with an unknown outcome" hidden />;
}

export function initUnknownSends({ state, session }: UnknownSendsPage): void {
  function show(): void {
    const sends = session.isUnlocked() ? listUnknownSends(state.currentWalletFile) : [];
    $("unknownSends").hidden = !sends.length;
    render(
      sends.map((send) => <UnknownSend key={send.notedAt} send={send} />),
      $("unknownSends"),
    );
  }
  for (const onChange of [session.onSessionChange, onUnknownSendsChange]) onChange(show);
}

function UnknownSend({ send }: { send: RecordedSend }) {
  const { amount, recipient, alias, notedAt, isLikelyUnsent } = send;
  const name = alias || shortenAddress(recipient);
  return (
    <li class="historyNotice">
      <span>
        <strong>{amount}</strong> to{" "}
        <TippedAddress address={name === recipient ? "" : recipient}>{name}</TippedAddress>{" "}
        {isLikelyUnsent ? "most likely wasn't sent." : "may have been sent."}
      </span>
      <span class="hint">{clockText(notedAt)}</span>
      <button
        class="button compact"
        type="button"
        onClick={() => void dismissUnknownSend(send).catch(logFailure)}
      >
        Dismiss
      </button>
    </li>
  );
}

function logFailure(error: unknown): void {
  log.warn("a payment could not be dismissed:", error);
}
