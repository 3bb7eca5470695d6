/*
 * Shows a form that adds an existing wallet to the group, once the user has typed that wallet's
 * own password. Only the chosen network is component state; changing it refills the wallet
 * dropdown. The chosen wallet is kept in the dropdown's element and read from there when the form
 * is checked and sent. A refusal comes back as a message for the form, while success leads to the
 * `manage` view, which fetches the group again.
 */
import { useLayoutEffect, useState } from "preact/hooks";
import { WRONG_PASSWORD_CODE } from "../../../../contract/error-marks.js";
import { type Chain, CHAINS, NETWORKS, toChain } from "../../../../contract/networks.js";
import type { WalletEntry, WalletLists } from "../../../../contract/records/application.js";
import type { ActiveGroup } from "../../../../contract/records/groups.js";
import { assetUrl } from "../../page/asset-url.js";
import { currentChain } from "../../page/current-chain.js";
import { $ } from "../../ui/dom.js";
import { showDropdown } from "../../ui/dropdown.js";
import { SecretField, SelectField } from "../../ui/fields.js";
import { memberKey } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import { type FormMessage, type FormValues, GroupForm } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";

interface AddWalletViewProps extends GroupsViewActions {
  group: ActiveGroup;
  wallets: WalletLists;
}

const NETWORK_OPTIONS = CHAINS.map((chain) => ({
  value: chain,
  label: NETWORKS[chain].name,
  icon: assetUrl(NETWORKS[chain].coinMark),
}));

export function AddWalletView({ group, wallets, show }: AddWalletViewProps) {
  // The function itself is passed, so it is called for the first render only.
  const [chain, setChain] = useState(currentChain);

  // Layout effects run once the fields are in the document and before the browser paints, so the
  // dropdowns don't appear unfilled.
  useLayoutEffect(() => showDropdown($("groupWalletChain"), NETWORK_OPTIONS, chain), [chain]);
  useLayoutEffect(() => showWallets(wallets[chain], chain, group), [chain]);

  async function add({ password }: FormValues): Promise<FormMessage | void> {
    const wallet = { chain, walletFile: chosenWallet(), password: password! };
    const answer = await zano.groupsAddMember(wallet).catch(() => null);
    if (answer?.ok) {
      return show({ view: "manage" });
    }
    // Handled before `reasonText`, whose "Wrong password." wouldn't say whether the wallet's
    // password or the group's master password is meant.
    if (answer?.reason === WRONG_PASSWORD_CODE) {
      return { text: "That is not this wallet's password.", field: "password" };
    }
    return { text: reasonText(answer, "Couldn't add the wallet.") };
  }

  return (
    <GroupForm
      title="Add a Wallet"
      text="Whoever knows the master password can then open this wallet and read its own password."
      onBack={() => show({ view: "manage" })}
      action="Add to Group"
      pendingAction="Verifying…"
      check={({ password }) => {
        if (!chosenWallet()) return { text: "Pick a wallet to add." };
        if (!password) return { text: "Enter this wallet's password.", field: "password" };
      }}
      send={add}
    >
      <div onChange={() => setChain(toChain($("groupWalletChain").dataset.value))}>
        <SelectField id="groupWalletChain" label="Network" />
      </div>
      <SelectField id="groupWalletFile" label="Wallet" />
      <SecretField
        id="groupWalletPassword"
        name="password"
        label="This wallet's password"
        autocomplete="off"
      />
    </GroupForm>
  );
}

function chosenWallet(): string {
  return $("groupWalletFile").dataset.value ?? "";
}

/** Offers the wallets that the group can't open yet. `wallets` is undefined if the list couldn't be read. */
function showWallets(
  wallets: WalletEntry[] | undefined,
  chain: Chain,
  { members }: ActiveGroup,
): void {
  // A replaced member doesn't count as taken. If the group has A and a replaced B, and the network
  // lists A, B and C, then B and C are offered, with B chosen at first.
  const opened = members.filter(({ isReplaced }) => !isReplaced);
  const taken = new Set(opened.map((member) => memberKey(member.chain, member.walletFile)));
  // An unreadable list also ends up without options here; the label below tells the two cases
  // apart.
  const options = (wallets ?? [])
    .filter(({ walletFile }) => !taken.has(memberKey(chain, walletFile)))
    .map(({ name, walletFile }) => ({ value: walletFile, label: name, title: walletFile }));
  const dropdown = $("groupWalletFile");
  if (options[0]) return showDropdown(dropdown, options, options[0].value);
  const label = wallets ? "No wallets to add on this network" : "These wallets couldn't be read";
  showDropdown(dropdown, [{ value: "", label }], "", { isDisabled: true });
}
