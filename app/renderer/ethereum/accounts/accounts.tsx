// The accounts of the open wallet's phrase. The engine keeps them, and the page follows what it reports: after
// a choice, too.
import { Copy, Pencil } from "lucide-static";
import { render } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import type { AccountView } from "../../../bridge/records/ethereum.js";
import { setAddressTip } from "../../lib/addresses/address-tip.js";
import { $, copyText, setText } from "../../lib/ui/dom.js";
import { IconButton } from "../../lib/ui/icon-button.js";
import { Icon } from "../../lib/ui/icon.js";
import { createRowKeys } from "../../lib/ui/row-keys.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { accountDisplayLabel } from "../account-label.js";
import { formatEth } from "../amounts.js";
import { onEthState } from "../current-record.js";
import { shortenAddress } from "../shorten-address.js";
import { currentSession, isUnlocked, onSessionChange, state } from "../state.js";
import { switchView } from "../views.js";
import { initAccountLabelDialog, openAccountLabelDialog } from "./rename-account.js";

export function initAccounts(): void {
  $("navAccounts").addEventListener("click", () => switchView("accounts"));
  $("btnAddEthAccount").addEventListener("click", () => void change(() => eth.addAccount()));
  const list = $("accountsListEth");
  list.addEventListener(
    "keydown",
    createRowKeys(() => [...list.querySelectorAll<HTMLElement>(".row")]),
  );
  initAccountLabelDialog();
  onEthState(renderAccounts);
  onSessionChange(() => {
    $("navAccounts").hidden = !isUnlocked();
    showProblem("");
    renderAccounts();
  });
}

function selectAccount(index: number): void {
  if (index !== state.activeAccountIndex) void change(() => eth.selectAccount(index));
}

/** One at a time: a second one would be about a list that the user hasn't seen. */
async function change(request: () => Promise<unknown>): Promise<void> {
  const buttonId = "btnAddEthAccount";
  await runSingleFlight("accounts", () => tellProblem(request), { buttonId });
}

async function tellProblem(request: () => Promise<unknown>): Promise<void> {
  const isCurrent = currentSession();
  showProblem("");
  try {
    await request();
  } catch (error) {
    if (isCurrent()) showProblem((error as Error).message);
  }
}

function showProblem(text: string): void {
  setText($("accountsError"), text);
  $("accountsError").hidden = !text;
}

function renderAccounts(): void {
  const { accounts, lastEthState } = state;
  setText($("accountsEthTotal"), describeTotal(accounts));
  $("accountsScanning").hidden = !lastEthState?.discoveringAccounts;
  render(
    accounts.map((account) => <AccountRow key={account.index} account={account} />),
    $("accountsListEth"),
  );
}

/** Of ether alone: the tokens of the other accounts aren't read. */
function describeTotal(accounts: readonly AccountView[]): string {
  const known = accounts.flatMap(({ balanceWei }) => balanceWei ?? []);
  return describeWei(known.length ? known.reduce((sum, wei) => sum + BigInt(wei), 0n) : null);
}

function describeWei(wei: bigint | string | null): string {
  return wei === null ? "—" : `${formatEth(wei)} ETH`;
}

function AccountRow({ account }: { account: AccountView }) {
  const { index, address, balanceWei } = account;
  const label = accountDisplayLabel(account);
  const row = useRef<HTMLButtonElement>(null);
  const shortAddress = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    setAddressTip(shortAddress.current!, address, { row: row.current });
  }, [address]);
  return (
    <li class="accountRow" aria-current={index === state.activeAccountIndex}>
      <button ref={row} class="row" type="button" onClick={() => selectAccount(index)}>
        <span class="disc">#{index}</span>
        <span class="rowText rowTitle" title={label}>
          {label}
        </span>
        <span ref={shortAddress} class="accountAddress mono">
          {shortenAddress(address)}
        </span>
        <span class="rowEnd figures">{describeWei(balanceWei)}</span>
      </button>
      <IconButton
        icon={Pencil}
        label="Rename account"
        onClick={() => openAccountLabelDialog(account)}
      />
      <button
        class="iconButton"
        type="button"
        title="Copy account address"
        aria-label="Copy account address"
        onClick={({ currentTarget }) => void copyText(address, currentTarget)}
      >
        <Icon of={Copy} />
      </button>
    </li>
  );
}
