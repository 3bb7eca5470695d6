import { ChevronDown, ChevronRight, Plus, RotateCw, WalletMinimal } from "lucide-static";
import { useState } from "preact/hooks";
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import type { WalletEntry } from "../../../contract/records/application.js";
import { NetworkMark } from "../page/network-mark.js";
import { isSameWalletFile } from "../page/same-wallet-file.js";
import { Icon } from "../ui/icon.js";
import { isFolded, setFolded } from "./folded-networks.js";
import { MenuRow } from "./menu-row.js";

interface MenuSectionProps {
  chain: Chain;
  /** The wallets outside the unlocked group; undefined if the list couldn't be read. */
  wallets?: WalletEntry[];
  /** Whether the unlocked group has wallets on this network. */
  hasGrouped: boolean;
  /** The open wallet, or "". */
  currentFile: string;
  onPick: (walletFile: string) => void;
  onAdd: () => void;
  onRetry: () => void;
}

/** The wallets of one network in the switcher. */
export function MenuSection({ chain, wallets, ...rest }: MenuSectionProps) {
  const [folds, setFolds] = useState(() => isFolded(chain));
  const { name } = NETWORKS[chain];
  const toggle = () => {
    setFolded(chain, !folds);
    setFolds(!folds);
  };
  return (
    <div role="group" aria-label={name}>
      <button
        class="topbarMenuSection"
        type="button"
        role="menuitem"
        aria-expanded={!folds}
        onClick={toggle}
      >
        <NetworkMark chain={chain} />
        <span class="rowText">{name}</span>
        {folds && wallets?.length ? <span class="figures">{wallets.length}</span> : null}
        <Icon of={folds ? ChevronRight : ChevronDown} />
      </button>
      {!folds && <Wallets wallets={wallets} {...rest} />}
    </div>
  );
}

function Wallets(props: Omit<MenuSectionProps, "chain">) {
  const { wallets, hasGrouped, currentFile, onPick, onAdd, onRetry } = props;
  if (!wallets) {
    return (
      <>
        <div class="walletMenuNote">These wallets could not be read</div>
        <MenuRow class="muted" mark={<Icon of={RotateCw} />} label="Try Again" onClick={onRetry} />
      </>
    );
  }
  if (!wallets.length && hasGrouped)
    return <div class="walletMenuNote">All in the group above</div>;
  if (!wallets.length) {
    return (
      <>
        <div class="walletMenuNote">No wallets yet</div>
        <MenuRow class="muted" mark={<Icon of={Plus} />} label="Add Wallet" onClick={onAdd} />
      </>
    );
  }
  return wallets.map(({ name, walletFile }) => (
    <MenuRow
      key={walletFile}
      mark={<Icon of={WalletMinimal} />}
      label={name}
      isChosen={isSameWalletFile(walletFile, currentFile)}
      title={walletFile}
      onClick={() => onPick(walletFile)}
    />
  ));
}
