import { useLayoutEffect, useState } from "preact/hooks";
import { type Chain, CHAINS, NETWORKS, toChain } from "../../../../bridge/networks.js";
import type { WalletEntry } from "../../../../bridge/records/application.js";
import type { ActiveGroup } from "../../../../bridge/records/groups.js";
import { assetUrl } from "../../page/asset-url.js";
import { resetSilentUnlockAttempts } from "../../session/cross-chain-unlock.js";
import { $ } from "../../ui/dom.js";
import { type DropdownOption, showDropdown } from "../../ui/dropdown.js";
import { SecretField, SelectField } from "../../ui/fields.js";
import { memberKey } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import { type FormMessage, type FormValues, GroupForm } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";

interface AddWalletViewProps extends GroupsViewActions {
  group: ActiveGroup;
  /** Null when they couldn't be read. */
  wallets: Record<Chain, WalletEntry[]> | null;
}

const NETWORK_OPTIONS = CHAINS.map((chain) => ({
  value: chain,
  label: NETWORKS[chain].name,
  icon: assetUrl(NETWORKS[chain].coinMark),
}));

export function AddWalletView({ group, wallets, show }: AddWalletViewProps) {
  const [chain, setChain] = useState(() => toChain(document.documentElement.dataset.chain));

  useLayoutEffect(() => showDropdown($("groupWalletChain"), NETWORK_OPTIONS, chain), [chain]);
  useLayoutEffect(() => {
    const options = wallets ? findCandidates(group, chain, wallets[chain]) : [];
    const label = wallets ? "No wallets to add on this network" : "Your wallets couldn't be read";
    const [first = { value: "", label }] = options;
    const isDisabled = !options.length;
    showDropdown($("groupWalletFile"), isDisabled ? [first] : options, first.value, { isDisabled });
  }, [chain]);

  async function add({ password }: FormValues): Promise<FormMessage | void> {
    const wallet = { chain, walletFile: chosenWallet(), password: password! };
    const answer = await zano.groupsAddMember(wallet).catch(() => null);
    if (answer?.ok) {
      resetSilentUnlockAttempts();
      return show({ view: "manage" });
    }
    if (answer?.reason === "bad-password") {
      return { text: "That is not this wallet's password.", field: "password" };
    }
    return { text: reasonText(answer, "Couldn't add the wallet.") };
  }

  return (
    <GroupForm
      title="Add a Wallet"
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

/** The wallets that the group doesn't have yet. */
function findCandidates(
  { members }: ActiveGroup,
  chain: Chain,
  wallets: WalletEntry[],
): DropdownOption[] {
  const taken = new Set(members.map((member) => memberKey(member.chain, member.walletFile)));
  return wallets
    .filter(({ walletFile }) => !taken.has(memberKey(chain, walletFile)))
    .map(({ name, walletFile }) => ({ value: walletFile, label: name, title: walletFile }));
}
