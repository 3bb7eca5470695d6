/*
 * Shows who can sign a bridge deposit, once the selected quote comes from the native provider and
 * the asset to send is on ETH. Two hooks supply the candidates: the paired outside wallet, which
 * is followed live, and the Ethereum wallets from the stored lists. With neither, nothing is
 * drawn. The outside wallet can be disconnected here, while the button for Ethereum wallets packs
 * the form's figures into an intent and switches to the other page. No signing takes place in this
 * code.
 */
import { useEffect, useState } from "preact/hooks";
import { NATIVE_PROVIDER_ID } from "../../../contract/native-provider.js";
import type { WalletEntry } from "../../../contract/records/application.js";
import type { WcSessionSummary } from "../../../contract/records/wallet-connect.js";
import { shortenAddress } from "../../lib/addresses/shorten-address.js";
import { TippedAddress } from "../../lib/addresses/tipped-address.js";
import { switchChainWithSwapIntent } from "../../lib/page/chain-switch.js";
import { readWalletLists } from "../../lib/page/wallet-lists.js";
import { assetKey } from "../../lib/swap/asset-catalogue.js";
import { disconnectWc, getWcSession } from "../../lib/swap/outside-wallet.js";
import type { SwapFormFigures } from "../../lib/swap-view/form/figures.js";

/** Shown below the form for a bridge deposit: the wallet that signs it, and the alternatives. */
export function SignerBar({ figures }: { figures: SwapFormFigures }) {
  // Signers is a component of its own so that its hooks, with their session request and
  // subscription, run just while a bridge deposit is chosen.
  return isBridgeDeposit(figures) ? <Signers figures={figures} /> : null;
}

function isBridgeDeposit({ from, quotes }: SwapFormFigures): boolean {
  // Before a row is selected this is undefined, which matches no provider, so the bar stays
  // hidden.
  const chosen = quotes.rows.find(({ isSelected }) => isSelected);
  return chosen?.provider === NATIVE_PROVIDER_ID && from.asset.network === "ETH";
}

function Signers({ figures }: { figures: SwapFormFigures }) {
  const wallet = useOutsideWallet();
  const ownWallets = useEthereumWallets();
  // This exit has to stay below both hooks, because Preact expects the same hooks in the same
  // order on every render.
  if (!wallet && !ownWallets.length) return null;
  return (
    <div class="signerBar">
      {wallet && <OutsideWallet {...wallet} isHeld={figures.isHeld} />}
      {ownWallets.length > 0 && (
        <button
          id="btnSwapPayFromEth"
          class="button compact"
          type="button"
          // While quotes are loading, the amount to send may belong to another one to receive.
          disabled={!figures.start.isEnabled}
          onClick={() => void payFromEthereum(figures, ownWallets)}
        >
          Pay from my Ethereum wallet
        </button>
      )}
    </div>
  );
}

function OutsideWallet({ account, isHeld }: WcSessionSummary & { isHeld: boolean }) {
  const [isLeaving, setLeaving] = useState(false);
  const disconnect = () => {
    // Blocks a second click until the request settles, and frees the button after a failure too.
    // The row itself goes away when useOutsideWallet receives a session that no longer counts as
    // paired.
    setLeaving(true);
    void disconnectWc().finally(() => setLeaving(false));
  };
  return (
    <p id="swapWcStatus">
      <span class="statusDot ok" />
      <span id="swapWcPeer">Wallet connected</span>
      <span id="swapWcAccount" class="mono muted">
        <TippedAddress address={account}>{shortenAddress(account, 6, 4)}</TippedAddress>
      </span>
      <button
        id="btnSwapWcDisconnect"
        class="button compact"
        type="button"
        disabled={isLeaving || isHeld}
        onClick={disconnect}
      >
        Disconnect
      </button>
    </p>
  );
}

/** Returns null while no wallet is paired. */
function useOutsideWallet(): WcSessionSummary | null {
  const [session, setSession] = useState<WcSessionSummary | null>(null);
  useEffect(() => {
    // Finds a session that was paired before the bar appeared; the subscription below reports
    // later changes. Its return value serves as the effect's cleanup on unmounting.
    void getWcSession().then(setSession);
    return zano.onWcSession(setSession);
  }, []);
  // A session that is disconnected or has no account counts as none, so OutsideWallet can rely on
  // having an address to shorten.
  return session?.connected && session.account ? session : null;
}

function useEthereumWallets(): readonly WalletEntry[] {
  const [wallets, setWallets] = useState<readonly WalletEntry[]>([]);
  useEffect(() => {
    // Read once per mount. If the lists have no Ethereum entry, the default keeps this an empty
    // array, whose length can be tested.
    void readWalletLists().then(({ ethereum = [] }) => setWallets(ethereum));
  }, []);
  return wallets;
}

/** Only the signing moves to the Ethereum page; the payout still comes to this wallet. */
function payFromEthereum(
  { from, to, payout }: SwapFormFigures,
  wallets: readonly WalletEntry[],
): Promise<void> {
  const intent = {
    kind: "bridgeDeposit",
    ownAsset: assetKey(from.asset),
    counterAsset: assetKey(to.asset),
    amount: from.amount,
    payoutAddress: payout?.address ?? "",
  } as const;
  // If there are several, the page opens the one that was used last.
  return switchChainWithSwapIntent(
    "ethereum",
    intent,
    wallets.length === 1 ? wallets[0]!.walletFile : undefined,
  );
}
