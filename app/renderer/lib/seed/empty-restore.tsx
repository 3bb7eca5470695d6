// Tells the owner of a restored wallet that its words were never used, and what may be wrong with them. Without
// this, people believe that their money is gone.
import { type ComponentChild, render } from "preact";
import type { Chain } from "../../../contract/networks.js";
import type { RestoredWallet } from "../../../contract/records/configuration.js";
import { coalesced } from "../coalesced.js";
import { createLogger } from "../logger.js";
import { readConfiguration, saveConfiguration } from "../page/configuration.js";
import { isSameWalletFile } from "../page/same-wallet-file.js";
import type { Session } from "../session/session.js";
import { Card } from "../ui/card.js";
import { $ } from "../ui/dom.js";
import { describeEmptiness, listCauses } from "./empty-restore-causes.js";

interface EmptyRestoreOptions {
  chain: Chain;
  session: Pick<Session, "currentSession" | "currentWallet" | "isUnlocked" | "onSessionChange">;
  /** Whether the page shows that the wallet has received something. */
  showsIncome: () => boolean;
  /**
   * Whether the wallet has ever received anything. Null unless all of it has been read. Only called for a restored
   * wallet, until the answer is known.
   */
  hasReceived: () => boolean | null | Promise<boolean | null>;
}

const log = createLogger("wallet");

/** Where the explanation appears. */
export function EmptyRestore() {
  return <div id="emptyRestore" role="status" hidden />;
}

/** Returns a function to call whenever the page has read the wallet. */
export function initEmptyRestore(options: EmptyRestoreOptions): () => void {
  const { chain, session, showsIncome, hasReceived } = options;
  const { currentSession, currentWallet, isUnlocked, onSessionChange } = session;
  let isShown = false;
  /** Until the next session, also if that can't be saved. */
  let isOver = false;

  function show(explanation: ComponentChild): void {
    isShown = explanation !== null;
    $("emptyRestore").hidden = !isShown;
    render(explanation, $("emptyRestore"));
  }

  async function end(identity: string): Promise<void> {
    isOver = true;
    show(null);
    await saveConfiguration({ restoredWallets: { [identity]: null } }).catch((error: Error) =>
      log.warn("a restored wallet could not be noted as explained:", error.message),
    );
  }

  async function check(): Promise<void> {
    if (!isUnlocked() || isOver) return;
    const isCurrent = currentSession();
    const { restoredWallets, pendingFullScan } = await readConfiguration();
    if (!isCurrent() || isOver) return;
    const found = Object.entries(restoredWallets).find(
      ([, wallet]) =>
        wallet?.chain === chain &&
        isSameWalletFile(wallet.walletFile, currentWallet.getWalletFile()),
    );
    const [identity = "", wallet] = found ?? [];
    // Until a scan has ended, an empty wallet means nothing.
    if (!wallet || pendingFullScan[identity]) return show(null);
    if (showsIncome()) return end(identity);
    if (!isShown) {
      const answer = await hasReceived();
      if (!isCurrent() || answer === null) return;
      if (answer || showsIncome()) return end(identity);
    }
    show(<Explanation wallet={wallet} onClose={() => void end(identity)} />);
  }

  onSessionChange(() => {
    isOver = false;
    show(null);
  });
  const checkInTurn = coalesced(() =>
    check().catch((error: Error) => log.warn("a restored wallet wasn't checked:", error.message)),
  );
  return () => void checkInTurn();
}

interface ExplanationProps {
  wallet: RestoredWallet;
  onClose: () => void;
}

function Explanation({ wallet, onClose }: ExplanationProps) {
  const closeButton = (
    <button class="button compact" type="button" onClick={onClose}>
      Got it
    </button>
  );
  return (
    <Card title={describeEmptiness(wallet)} actions={closeButton}>
      <p>
        <b>If somebody sent you these words, put no money here: they can take it.</b>
      </p>
      <p>If you expected money here, one of these may be the reason:</p>
      <ul class="causes">
        {listCauses(wallet).map((cause) => (
          <li>{cause}</li>
        ))}
      </ul>
      <div class="causeActions">
        {Boolean(wallet.startHeight) && (
          <Shortcut to="btnSettingsRescanWallet" label="Rescan wallet…" />
        )}
        <Shortcut to="btnSettingsRestoreWallet" label="Restore again…" />
      </div>
    </Card>
  );
}

/** Does what one of the buttons in Settings does. */
function Shortcut({ to, label }: { to: string; label: string }) {
  return (
    <button class="button compact" type="button" onClick={() => $(to).click()}>
      {label}
    </button>
  );
}
