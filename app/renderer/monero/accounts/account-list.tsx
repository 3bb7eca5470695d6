// The open wallet's accounts on the account view, and their total balance.
import { render } from "preact";
import {
  initAccountLabelDialog,
  openAccountLabelDialog,
} from "../../lib/accounts/account-label-dialog.js";
import { AccountRow } from "../../lib/accounts/account-row.js";
import { shortenAddress } from "../../lib/addresses/shorten-address.js";
import { BalanceCard } from "../../lib/ui/balance-card.js";
import { $ } from "../../lib/ui/dom.js";
import { createRowKeys } from "../../lib/ui/row-keys.js";
import { formatXmr } from "../amounts.js";
import { onPriceChange } from "../price.js";
import { type MoneroAccount, state } from "../state.js";
import { describeBalance } from "../wallet/balance-worth.js";
import {
  accountDisplayLabel,
  createAccount,
  initActiveAccount,
  onBalanceChange,
  renameAccount,
  setActiveAccount,
} from "./accounts.js";

/**
 * Each pair gives a card's title and the account field it sums, in the order of the cards. "as
 * const" keeps the field names as literal types, so that account[figure] is known to be a bigint.
 */
const TOTALS = [
  ["Total balance", "balanceAtomic"],
  ["Total unlocked balance", "unlockedAtomic"],
] as const;

/**
 * Needs the elements of AccountView on the page. Call it once, since each call would add another
 * set of listeners.
 */
export function initAccounts(): void {
  initActiveAccount();
  const list = $("accountsList");
  // The rows are queried inside the callback, because they don't exist yet and change with later
  // renders.
  list.addEventListener(
    "keydown",
    createRowKeys(() => [...list.querySelectorAll<HTMLElement>(".row")]),
  );
  initAccountLabelDialog();
  $("btnCreateAccount").addEventListener("click", () => {
    openAccountLabelDialog({
      title: "Set the label of the new account:",
      label: "",
      save: createAccount,
    });
  });
  // Switching, adding and renaming accounts also end in this event, so the list needs no listener
  // of its own for the active account.
  onBalanceChange(renderAccounts);
  onPriceChange(renderAccounts);
  // Shows the waiting hint until the first event arrives.
  renderAccounts();
}

function renderAccounts(): void {
  const { accounts } = state;
  // createAccount appends to the loaded accounts, so the button waits until there are some.
  $<HTMLButtonElement>("btnCreateAccount").disabled = !accounts.length;
  render(TOTALS.map(showTotal), $("balances"));
  render(
    accounts.length ? (
      accounts.map(showAccount)
    ) : (
      <li class="hint emptyState">Waiting for sync…</li>
    ),
    $("accountsList"),
  );
}

function showTotal([title, figure]: (typeof TOTALS)[number]) {
  const isKnown = state.areBalancesKnown;
  // Adds atomic units before any rounding: 2 XMR and 3 XMR give 5000000000000n. The initial 0n
  // also covers an empty list, where reduce would otherwise throw.
  const atomic = state.accounts.reduce((sum, account) => sum + account[figure], 0n);
  return (
    <BalanceCard
      key={figure}
      title={title}
      amount={isKnown ? `${formatXmr(atomic)} XMR` : "—"}
      value={isKnown ? describeBalance(atomic) : ""}
    />
  );
}

function showAccount(account: MoneroAccount) {
  const { index, label, baseAddress, balanceAtomic } = account;
  // Takes the raw label, so an unnamed account opens an empty field and not "Account #2".
  const rename = {
    title: "Set the label of the account:",
    label,
    save: (name: string) => renameAccount(index, name),
  };
  // Selecting the row that is already active changes nothing, as setActiveAccount returns early.
  return (
    <AccountRow
      key={index}
      index={index}
      label={accountDisplayLabel(account)}
      address={baseAddress}
      shortAddress={shortenAddress(baseAddress, 4, 4, " .. ")}
      amount={state.areBalancesKnown ? `${formatXmr(balanceAtomic)} XMR` : "—"}
      isActive={index === state.activeAccountIndex}
      renameLabel="Rename account label"
      onSelect={() => setActiveAccount(index)}
      onRename={() => openAccountLabelDialog(rename)}
    />
  );
}
