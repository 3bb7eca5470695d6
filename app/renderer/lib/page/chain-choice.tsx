// The two questions before a wallet is added: on which network, and whether to create or restore it.
import { ChevronRight, KeyRound, WalletMinimal } from "lucide-static";
import type { ComponentChildren } from "preact";
import { type Chain, CHAINS, isChain, NETWORKS } from "../../../contract/networks.js";
import { Dialog } from "../ui/dialog.js";
import { Icon } from "../ui/icon.js";
import { ask, renderDialog } from "../ui/show-dialog.js";
import { assetUrl } from "./asset-url.js";
import { switchChainWithIntent } from "./chain-switch.js";
import { currentChain } from "./current-chain.js";
import { hasNoWallets, readWalletLists } from "./wallet-lists.js";

type WalletAction = "create" | "restore";

/** Functions that open the page's own forms. */
export interface FormOpeners {
  onCreateHere: () => unknown;
  onRestoreHere: () => unknown;
}

const ACTIONS = [
  {
    action: "create",
    icon: WalletMinimal,
    name: "Create New Wallet",
    description: "A new wallet with a new seed phrase.",
  },
  {
    action: "restore",
    icon: KeyRound,
    name: "Restore From Backup",
    description: "Bring back a wallet from its seed phrase.",
  },
];

interface OptionProps {
  value: string;
  name: string;
  description: string;
  /** The picture before the name. */
  children: ComponentChildren;
}

const Cancel = () => <button class="button">Cancel</button>;

interface WalletActionDialogProps {
  /** The network's name. */
  name: string;
  canGoBack: boolean;
}

function ChainChoiceDialog() {
  return (
    <Dialog
      id="chainChoiceDialog"
      title="Add a wallet"
      text="Choose a network."
      actions={<Cancel />}
    >
      <div class="card" role="group" aria-label="Networks">
        {CHAINS.map((chain) => {
          const { name, description, coinMark } = NETWORKS[chain];
          return (
            <Option value={chain} name={name} description={description}>
              <img class="coin" src={assetUrl(coinMark)} alt="" />
            </Option>
          );
        })}
      </div>
    </Dialog>
  );
}

function WalletActionDialog({ name, canGoBack }: WalletActionDialogProps) {
  return (
    <Dialog
      id="walletActionDialog"
      title={`Add ${/^[aeiou]/i.test(name) ? "an" : "a"} ${name} wallet`}
      actions={
        <>
          {canGoBack && (
            <button class="button outline" value="back">
              Back
            </button>
          )}
          <Cancel />
        </>
      }
    >
      <div class="card" role="group" aria-label="Create or restore">
        {ACTIONS.map(({ action, icon, ...texts }) => (
          <Option value={action} {...texts}>
            <span class="disc">
              <Icon of={icon} />
            </span>
          </Option>
        ))}
      </div>
    </Dialog>
  );
}

/** Returns "" when the user dismisses the question. */
async function chooseCreateChain(): Promise<Chain | ""> {
  const dialog = renderDialog(<ChainChoiceDialog />, "chainChoiceDialog");
  return (await ask(dialog, currentChain())) as Chain | "";
}

/** Returns "" when the user dismisses the question. */
async function chooseWalletAction(
  chainId: string,
  { canGoBack = false } = {},
): Promise<WalletAction | "back" | ""> {
  const chain = isChain(chainId) ? chainId : currentChain();
  const { name } = NETWORKS[chain];
  const dialog = renderDialog(
    <WalletActionDialog name={name} canGoBack={canGoBack} />,
    "walletActionDialog",
  );
  return (await ask(dialog, "create")) as WalletAction | "back" | "";
}

/** Opens the form on this page, or on the page of its network. */
export async function openWalletForm(
  action: WalletAction,
  chain: Chain,
  openers: FormOpeners,
): Promise<void> {
  if (chain !== currentChain()) return switchChainWithIntent(chain, action);
  await (action === "create" ? openers.onCreateHere() : openers.onRestoreHere());
}

/** Called by a control that already names the network. */
export async function addWalletOnChain(chain: Chain, openers: FormOpeners): Promise<void> {
  const action = await chooseWalletAction(chain);
  if (action && action !== "back") await openWalletForm(action, chain, openers);
}

/** Called by a control that names neither the network nor the action. */
export async function addWalletWithChainChoice(openers: FormOpeners): Promise<void> {
  // A user without any wallets has just chosen this network.
  if (hasNoWallets(await readWalletLists())) return addWalletOnChain(currentChain(), openers);
  for (;;) {
    const chain = await chooseCreateChain();
    const action = chain && (await chooseWalletAction(chain, { canGoBack: true }));
    if (!chain || !action) return;
    if (action !== "back") return openWalletForm(action, chain, openers);
  }
}

/** Called by a control that has a separate one for restoring beside it. */
export async function createWalletWithChainChoice(openers: FormOpeners): Promise<void> {
  const isFirst = hasNoWallets(await readWalletLists());
  const chain = isFirst ? currentChain() : await chooseCreateChain();
  if (chain) await openWalletForm("create", chain, openers);
}

function Option({ value, name, description, children }: OptionProps) {
  return (
    <button class="row" value={value}>
      {children}
      <span class="rowText">
        <span class="rowTitle">{name}</span>
        <span class="rowExplanation">{description}</span>
      </span>
      <Icon of={ChevronRight} />
    </button>
  );
}
