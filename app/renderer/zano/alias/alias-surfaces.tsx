// Where the page shows the wallet's alias, or offers to register one.
import { X } from "lucide-static";
import { render } from "preact";
import { readItem, writeItem } from "../../lib/page/page-storage.js";
import { SettingsRow } from "../../lib/settings/settings.js";
import { $, setText } from "../../lib/ui/dom.js";
import { IconButton } from "../../lib/ui/icon-button.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { refreshHistory } from "../history/refresh.js";
import { isUnlocked, onSessionChange, state } from "../state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { renderSidebarAccountCard } from "../wallet/balances/sidebar-card.js";
import { areRegistrationsOpen, describeFailure, findWaitingName } from "./earlier-registrations.js";
import { canRegister, getMyAlias } from "./own-alias.js";
import { openAliasRegisterDialog } from "./register-dialog.js";

/** Shared by all wallets: a user who doesn't want an alias isn't asked again. */
const ALIAS_NUDGE_DISMISSED_LS_KEY = "qw_alias_nudge_dismissed_v1";
/** How often to look whether the chain shows a new registration. */
const FOLLOW_MS = 15_000;

const OFFER_TEXT =
  "Register a short, memorable name (e.g. @yourname) so people can send funds to your alias instead of a long Zx… address. One per wallet, ~0.11 ZANO to register.";

export function initAlias(): void {
  // The next wallet must not show the last one's alias.
  onSessionChange(refreshAliasUi);
  addEventListener("zuderud-eviduv:address-ready", () => void showMyAlias());
  // Whether the wallet can pay for an alias is known by then.
  addEventListener("zuderud-eviduv:balances-updated", refreshAliasUi);
  setInterval(() => {
    if (isUnlocked() && areRegistrationsOpen()) void runSingleFlight("follow-alias", showMyAlias);
  }, FOLLOW_MS);
}

export async function showMyAlias(): Promise<void> {
  refreshAliasUi();
  await getMyAlias();
  refreshAliasUi();
}

function refreshAliasUi(): void {
  const { currentWalletFile, myAlias } = state;
  $("settingsAliasRow").hidden = !currentWalletFile;
  render(<WalletIdentity />, $("settingsAliasRow"));

  $("receiveAliasBadge").hidden = !myAlias;
  setText($("receiveAliasBadge"), `@${myAlias}`);
  $("receiveAliasNudge").hidden = !canRegister() || readItem(ALIAS_NUDGE_DISMISSED_LS_KEY) === "1";
  render(<Nudge />, $("receiveAliasNudge"));
  renderSidebarAccountCard();
}

function WalletIdentity() {
  const { myAlias } = state;
  if (myAlias) {
    return (
      <SettingsRow
        title="Wallet identity"
        text={`Your alias is registered on the Zano blockchain. Share @${myAlias} with friends instead of your full address.`}
      >
        <span class="chip accent">@{myAlias}</span>
      </SettingsRow>
    );
  }
  const waitingName = isUnlocked() ? findWaitingName() : "";
  if (waitingName) {
    return (
      <SettingsRow
        title="Wallet identity"
        text={`@${waitingName} is being registered, which takes a few minutes. Share the name only once this page shows it as registered.`}
      >
        <span class="chip">Registering…</span>
      </SettingsRow>
    );
  }
  const obstacle = state.isViewOnly
    ? "A view-only wallet can't register an alias."
    : isUnlocked()
      ? "It isn't known yet whether this wallet has an alias."
      : "Unlock the wallet first to register an alias.";
  return (
    <SettingsRow title="Wallet identity" text={`${describeFailure()} ${OFFER_TEXT}`}>
      <button
        id="btnRegisterAlias"
        class="button"
        type="button"
        disabled={!canRegister()}
        title={canRegister() ? undefined : obstacle}
        onClick={register}
      >
        Register a Zano alias
      </button>
    </SettingsRow>
  );
}

function Nudge() {
  return (
    <>
      <div class="rowText">
        <h2>Have an alias?</h2>
        <p class="hint">
          {describeFailure()} Register one to share @yourname instead of a long Zx… address.
        </p>
      </div>
      <button id="btnReceiveRegisterAlias" class="button compact" type="button" onClick={register}>
        Register
      </button>
      <IconButton icon={X} label="Dismiss" onClick={dismissNudge} />
    </>
  );
}

function register(): void {
  openAliasRegisterDialog(() => {
    void showMyAlias();
    refreshBalance().catch(() => {});
    refreshHistory(0).catch(() => {});
  });
}

function dismissNudge(): void {
  writeItem(ALIAS_NUDGE_DISMISSED_LS_KEY, "1");
  // Hide it even if the choice couldn't be saved.
  $("receiveAliasNudge").hidden = true;
}
