/*
 * Builds the unlock prompt's markup and supplies the ids that connect it with the code in
 * unlock-overlay.ts. The markup carries no behaviour: the overlay finds the elements by id, fills
 * in the wallet name and message, and attaches the listeners. Both sides take the three ids that
 * vary from the same function, so they agree on every page. The chain also decides which extras
 * are rendered, such as the sleep banner, the node button and the node picker.
 */
import { Server } from "lucide-static";
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { assetUrl } from "../page/asset-url.js";
import { SecretField } from "../ui/fields.js";
import { Icon } from "../ui/icon.js";
import { SLEEP_NOTICE } from "../wallet-program/sleep-notice.js";
import { MissingProgram } from "./missing-program.js";

/** The ids of the prompt's elements that differ between the pages. */
export function unlockPromptIds(chain: Chain) {
  // For "zano", the overlay's messages land in the element "unlockHint"; for every other chain
  // they land in "unlockLog".
  if (chain === "zano") {
    return { walletName: "unlockWalletName", message: "unlockHint", cancel: "btnUnlockCancel" };
  }
  return { walletName: "unlockWalletLabel", message: "unlockLog", cancel: "btnCancelUnlock" };
}

/** Covers the whole page while its wallet is locked. */
export function UnlockPrompt({ chain }: { chain: Chain }) {
  const isZano = chain === "zano";
  const ids = unlockPromptIds(chain);
  // The prompt starts with the class "hidden", which the overlay removes and adds and also reads
  // to tell whether the prompt is showing. The parts inside it use the hidden attribute instead,
  // so each can stay hidden while the card is visible.
  return (
    <div
      id="unlockOverlay"
      class="overlay hidden"
      role="dialog"
      aria-modal="true"
      aria-labelledby="unlockTitle"
    >
      <div id="unlockCard">
        <div class="unlockHeader">
          <img src={assetUrl(NETWORKS[chain].logo)} alt="" />
          <Heading chain={chain} />
          <ChangeNode chain={chain} />
        </div>
        {(isZano || chain === "monero") && (
          <p id="unlockSleepBanner" class="notice" role="status" hidden>
            {SLEEP_NOTICE}
            {isZano && " Zano Companion will show the wallet as offline until you unlock."}
          </p>
        )}
        <SecretField
          id="unlockPassword"
          label="Wallet password"
          autocomplete="current-password"
          revealId="btnUnlockReveal"
        />
        {/* Its height is kept, so that the buttons stay where they are. */}
        <p id={ids.message} class="messageLine" role="status" />
        {isZano && <MissingProgram />}
        <div id="unlockNotes" role="note" hidden />
        {chain === "monero" && (
          <div id="unlockNodePicker" role="group" aria-label="Network node" hidden />
        )}
        <div class="dialogButtons">
          <button id="btnUnlockSwitch" class="button" type="button">
            Switch wallet
          </button>
          <button id={ids.cancel} class="button" type="button">
            Cancel
          </button>
          <button id="btnUnlock" class="button primary" type="button">
            Ok
          </button>
        </div>
      </div>
    </div>
  );
}

/**
 * The name's span is empty until the overlay fills it, each time the prompt is shown. Both
 * variants need the id "unlockTitle", because the dialog's aria-labelledby points to it.
 */
function Heading({ chain }: { chain: Chain }) {
  const { walletName } = unlockPromptIds(chain);
  if (chain === "zano") {
    return (
      <div>
        <h2 id="unlockTitle">
          Unlock <span id={walletName} />
        </h2>
        <p id="unlockWalletPath" class="hint" />
      </div>
    );
  }
  return (
    <div>
      <p class="hint">Please enter the wallet password for</p>
      <h2 id="unlockTitle">
        <span id={walletName} />
      </h2>
    </div>
  );
}

/** Only wallets with their own program choose a node. Zano offers that, and all Settings, after a failure. */
function ChangeNode({ chain }: { chain: Chain }) {
  if (chain === "zano") {
    return (
      <button id="btnUnlockChangeNode" class="button compact" type="button" hidden>
        Change node
      </button>
    );
  }
  // Must stay in step with the condition around "unlockNodePicker" in the prompt, since the button
  // below refers to that element through aria-controls.
  if (chain !== "monero") return null;
  return (
    <button
      id="btnUnlockChangeNode"
      class="button compact"
      type="button"
      aria-label="Change network node"
      aria-expanded={false}
      aria-controls="unlockNodePicker"
      title="Change node — see which ones respond fastest"
    >
      <Icon of={Server} />
    </button>
  );
}
