import { Plus, RotateCw, WalletMinimal } from "lucide-static";
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import type { WalletEntry } from "../../../contract/records/application.js";
import { NetworkMark } from "../page/network-mark.js";
import { isSameWalletFile } from "../page/same-wallet-file.js";
import { sortWallets } from "../page/wallet-lists.js";
import { Icon } from "../ui/icon.js";
import { type MenuAction, MoreMenu } from "../ui/more-menu.js";

interface LauncherSectionProps {
  chain: Chain;
  /** Undefined if the list couldn't be read. */
  wallets?: readonly WalletEntry[];
  /** The path of the wallet used last, or "". */
  lastFile: string;
  /** Rarely needed actions, shown in a menu. */
  actions: readonly MenuAction[];
  onPick: (walletFile: string) => void;
  onAdd: () => void;
  onRetry: () => void;
}

/** The wallets of one network in the launcher, in the network's colour. */
export function LauncherSection(props: LauncherSectionProps) {
  const { chain, wallets, lastFile, actions, onPick, onAdd, onRetry } = props;
  const { name, assets } = NETWORKS[chain];
  return (
    <section class="launcherSection card" data-chain={chain} aria-label={name}>
      <header class="cardHeader">
        <NetworkMark chain={chain} />
        <h2>
          {name} {wallets?.length ? <span class="muted">{wallets.length}</span> : null}
        </h2>
        <MoreMenu label={`${name} wallet options`} actions={actions} />
      </header>
      {wallets?.length === 0 && (
        <p class="launcherNote">
          No wallets yet <span class="muted">{assets}</span>
        </p>
      )}
      {wallets && wallets.length > 0 && (
        <ul class="launcherWallets">
          {sortWallets(wallets, lastFile).map((wallet) => (
            <li key={wallet.walletFile}>
              <button
                class="row"
                type="button"
                title={wallet.walletFile}
                data-busy-disable
                onClick={() => onPick(wallet.walletFile)}
              >
                <span class="disc">
                  <Icon of={WalletMinimal} />
                </span>
                <span class="rowText rowTitle">{wallet.name}</span>
                {isSameWalletFile(wallet.walletFile, lastFile) && (
                  <span class="chip">Last used</span>
                )}
              </button>
            </li>
          ))}
        </ul>
      )}
      {!wallets && (
        <>
          <p class="launcherNote" role="alert">
            These wallets could not be read.
          </p>
          <OfferRow icon={RotateCw} label="Try again" onClick={onRetry} />
        </>
      )}
      <OfferRow icon={Plus} label="Add wallet" onClick={onAdd} />
    </section>
  );
}

interface OfferRowProps {
  icon: string;
  label: string;
  onClick: () => void;
}

function OfferRow({ icon, label, onClick }: OfferRowProps) {
  return (
    <button class="row offerRow" type="button" data-busy-disable onClick={onClick}>
      <span class="disc">
        <Icon of={icon} />
      </span>
      {label}
    </button>
  );
}
