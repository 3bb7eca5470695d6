// Where the page shows the aliases of the wallet's address, or offers to register one.
import { X } from "lucide-static";
import { render } from "preact";
import { readItem, writeItem } from "../../lib/page/page-storage.js";
import { SettingsRow } from "../../lib/settings/settings.js";
import { $ } from "../../lib/ui/dom.js";
import { IconButton } from "../../lib/ui/icon-button.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { refreshHistory } from "../history/refresh.js";
import { isUnlocked, onSessionChange, state } from "../state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { areRegistrationsOpen, describeFailure, findWaitingName } from "./earlier-registrations.js";
import { canRegister, lookUpAliases } from "./own-alias.js";
import { openAliasRegisterDialog } from "./register-dialog.js";

/** Shared by all wallets: a user who doesn't want an alias isn't asked again. */
const ALIAS_NUDGE_DISMISSED_LS_KEY = "qw_alias_nudge_dismissed_v1";
/** How often to look whether the chain shows a new registration. */
const FOLLOW_MS = 15_000;

/**
 * Shown while the wallet has no known alias. The price here is fixed text; the dialog looks up the
 * real one for the name that was typed.
 */
const OFFER_TEXT =
  "Register a short, memorable name (e.g. @yourname) so people can send funds to your alias instead of a long Zx… address. Registering one costs ~0.11 ZANO.";

/**
 * To be called once, when the page starts: neither the listeners nor the interval are ever
 * removed.
 */
export function initAlias(): void {
  // The next wallet must not show the last one's aliases.
  onSessionChange(refreshAliasUi);
  addEventListener("zuderud-eviduv:address-ready", () => void showAliases());
  // Whether the wallet can pay for an alias is known by then.
  addEventListener("zuderud-eviduv:balances-updated", refreshAliasUi);
  setInterval(() => {
    // The chain is asked only while a noted registration is waiting or unknown. Once each is
    // shown, taken or dropped, the ticks do nothing.
    if (isUnlocked() && areRegistrationsOpen()) void runSingleFlight("follow-alias", showAliases);
  }, FOLLOW_MS);
}

/**
 * Draws twice: at once with what is known, and again after the lookup. If the chain doesn't
 * answer, the aliases in `state` are left alone and the second draw shows them unchanged.
 */
export async function showAliases(): Promise<void> {
  refreshAliasUi();
  await lookUpAliases();
  refreshAliasUi();
}

/**
 * Draws both places from `state` and can be repeated at will, since Preact updates what it
 * rendered into the same element before. Nothing redraws them when `state` changes, so whoever
 * changes it has to call this.
 */
function refreshAliasUi(): void {
  $("settingsAliasRow").hidden = !state.currentWalletFile;
  render(<WalletIdentity />, $("settingsAliasRow"));

  const isDismissed = readItem(ALIAS_NUDGE_DISMISSED_LS_KEY) === "1";
  // canRegister is false until the chain has answered in this session, so the nudge doesn't flash
  // up for a wallet whose aliases are still being looked up.
  $("receiveAliasNudge").hidden = !canRegister() || state.aliases.length > 0 || isDismissed;
  render(<Nudge />, $("receiveAliasNudge"));
}

function WalletIdentity() {
  const { aliases } = state;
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
  // View-only comes first, because unlocking wouldn't help there. For an unlocked wallet the
  // waiting name has been dealt with above, so the one reason left for canRegister to refuse is
  // that the chain hasn't answered yet.
  const obstacle = state.isViewOnly
    ? "A view-only wallet can't register an alias."
    : isUnlocked()
      ? "It isn't known yet whether this wallet has an alias."
      : "Unlock the wallet first to register an alias.";
  return (
    <SettingsRow
      title={aliases.length ? "Aliases" : "Wallet identity"}
      text={`${describeFailure()} ${aliases.length ? describeAliases() : OFFER_TEXT}`}
    >
      <button
        id="btnRegisterAlias"
        class="button"
        type="button"
        disabled={!canRegister()}
        title={canRegister() ? undefined : obstacle}
        onClick={register}
      >
        {aliases.length ? "Register another alias" : "Register a Zano alias"}
      </button>
    </SettingsRow>
  );
}

function describeAliases(): string {
  const names = state.aliases.map((alias) => `@${alias}`).join(", ");
  return `People can also send to this wallet as ${names}. Anybody can register an alias for it, so share only one that you chose yourself.`;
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

/**
 * Both buttons lead here. When the registration has ended, the aliases, the balance and the
 * history are refreshed independently, so one that fails doesn't hold up the others. Those
 * failures are dropped, as they say nothing about the registration.
 */
function register(): void {
  openAliasRegisterDialog(() => {
    void showAliases();
    refreshBalance().catch(() => {});
    refreshHistory(0).catch(() => {});
  });
}

function dismissNudge(): void {
  // The flag is what refreshAliasUi reads on later draws; without it, the next refresh could bring
  // the nudge back.
  writeItem(ALIAS_NUDGE_DISMISSED_LS_KEY, "1");
  // Hide it even if the choice couldn't be saved.
  $("receiveAliasNudge").hidden = true;
}
