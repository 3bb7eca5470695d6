// Where a swap pays out to, and where a deposit from outside is refunded to.
import { useLayoutEffect, useRef } from "preact/hooks";
import { chainForNetwork, NETWORKS } from "../../../../contract/networks.js";
import { isSameText, useKnownAddresses } from "../../addresses/known-addresses.js";
import { TippedAddress } from "../../addresses/tipped-address.js";
import { AddressPicker } from "../../addresses/wallet-address-picker.js";
import { WalletName } from "../../addresses/wallet-name.js";
import { EVM_NETWORKS } from "../../payment-request/evm-chains.js";
import { networkName } from "../../payment-request/index.js";
import { ScanButton } from "../../scanner/qr-scan.js";
import type { SwapAsset } from "../../swap/swap-assets.js";
import { TypedInput } from "../../ui/typed-input.js";
import type { SwapFormActions, SwapFormFigures } from "./figures.js";

interface OutsidePayoutProps {
  /**
   * Narrowed to the "outside" variant, whose address, memo and error fields are read below, so the
   * caller has to check `kind` before it renders this.
   */
  payout: Extract<SwapFormFigures["payout"], { kind: "outside" }>;
  /** The asset that is paid out. */
  asset: SwapAsset;
  actions: SwapFormActions;
}

interface RefundProps {
  /**
   * The caller renders the row only when there is a refund to speak of. Whether its field is open
   * is a separate matter, told by `isOpen`.
   */
  refund: NonNullable<SwapFormFigures["refund"]>;
  /** The asset that is deposited. */
  asset: SwapAsset;
  actions: SwapFormActions;
}

/**
 * Takes no actions, because the user can't edit this address. An empty string stands for an
 * address that isn't loaded yet: it drops the monospaced class and puts the request to unlock in
 * the address's place.
 */
export function WalletPayout({ address }: { address: string }) {
  return (
    <p class="walletPayout hint">
      <b class="swapLabel">To</b>{" "}
      <span id="extDestAddress" class={address && "mono"}>
        {address ? (
          <TippedAddress address={address}>{address}</TippedAddress>
        ) : (
          "Unlock the wallet to load your address."
        )}
      </span>
    </p>
  );
}

/**
 * Keeps no text of its own: typing goes out through `actions.typePayout`, with just the field that
 * changed, and comes back as `payout`. The refs serve for focus, the scanner and the picker.
 */
export function OutsidePayout({ payout, asset, actions }: OutsidePayoutProps) {
  const { address, memo, needsMemo, isMemoWaived = false, error, ownAddress } = payout;
  const addressField = useRef<HTMLInputElement>(null);
  const memoField = useRef<HTMLInputElement>(null);
  const unseenNote = useUnseenNote(address, asset, ownAddress);
  // An empty address counts as the first thing to fix. With both fields empty this is false, so an
  // error marks and focuses the address; with an address typed and the memo blank, it is the
  // memo's turn. A waived memo is never missing, which also keeps the focus off the disabled
  // field.
  const isMemoMissing = needsMemo && !isMemoWaived && !memo.trim() && address.trim() !== "";

  // Depends on the error's text alone. If it ran after every render, each keystroke in the other
  // field would pull the focus away while an error is shown.
  useLayoutEffect(() => {
    // Both refs are set by now, since layout effects run after the elements are in place, and a
    // missing memo implies `needsMemo`, which renders the memo field.
    if (error) (isMemoMissing ? memoField : addressField).current!.focus();
  }, [error]);

  // The error and the note about the user's own address share one place, and the error wins. The
  // alert element stays mounted while empty, so that a screen reader notices when its text
  // changes.
  return (
    <div class="swapAddress">
      <div class="swapLine">
        <label class="swapLabel" for="extDestAddressInput">
          To <WalletName address={address} network={asset.network} />
        </label>
        <span id="extDestError" class={error ? "error" : "cautionText"} role="alert">
          {error || unseenNote}
        </span>
      </div>
      <div class="extDestInputRow">
        <div class="input">
          <TypedInput
            id="extDestAddressInput"
            class="mono"
            inputRef={addressField}
            value={address}
            placeholder="External destination address"
            aria-describedby="extDestError"
            aria-invalid={error !== "" && !isMemoMissing}
            onType={(text) => actions.typePayout({ address: text })}
          />
          <ScanButton
            getInput={() => addressField.current!}
            getTarget={() => ({
              network: asset.network,
              kind: "swap",
              memoInput: memoField.current ?? undefined,
              // The reason isn't shown from here: it goes to the form's actions, where "payout"
              // tells this field from the refund's. The target is built on request, because the
              // refs are still null during the first render.
              refuse: (reason) => actions.refuseCode("payout", reason),
            })}
          />
        </div>
        {needsMemo && (
          <div class="input memoInput">
            <TypedInput
              id="extDestExtraIdInput"
              inputRef={memoField}
              value={memo}
              disabled={isMemoWaived}
              placeholder={isMemoWaived ? "No memo / tag" : `Memo / Tag for ${asset.ticker}`}
              aria-label={`Memo / Tag for ${asset.ticker}`}
              aria-describedby="extDestError"
              aria-invalid={error !== "" && isMemoMissing}
              onType={(text) => actions.typePayout({ memo: text })}
            />
          </div>
        )}
        <AddressPicker
          getInput={() => addressField.current!}
          chain={chainForNetwork(asset.network)}
          excludeAddress={ownAddress}
        />
      </div>
      {needsMemo && (
        <label class="checkLine hint">
          <input
            id="extDestNoMemo"
            type="checkbox"
            checked={isMemoWaived}
            disabled={!address.trim()}
            onChange={({ currentTarget }) => actions.waiveMemo(currentTarget.checked)}
          />
          No memo / tag needed: a personal wallet, not an exchange
        </label>
      )}
    </div>
  );
}

export function Refund({ refund, asset, actions }: RefundProps) {
  const { address, error, isOpen, isRequired } = refund;
  // No own address is passed here, unlike for the payout, so the note depends on the known
  // addresses alone.
  const unseenNote = useUnseenNote(address, asset);
  const field = useRef<HTMLInputElement>(null);
  // The field and this button are never mounted together: `isOpen` decides which of the two refs
  // is set, and the other is null.
  const opener = useRef<HTMLButtonElement>(null);
  /**
   * The button that was pressed is gone, so the focus has to move on. A field that opens because a provider
   * requires it doesn't take the focus.
   */
  const isPressed = useRef(false);
  // A refund has no input for a memo, so an asset that uses one gets a text that asks for a
  // personal wallet.
  const explanation = asset.memo
    ? "Where the exchange returns your deposit if the swap fails — a personal wallet, because a refund carries no memo / tag."
    : "Where the exchange returns your deposit if the swap fails — an address on the network you're sending from.";

  // Runs once the row has switched between button and field. After "+ Add refund address" the new
  // field gets the focus; after "Remove" the field's ref is null, so the focus falls to the button
  // that reopens it.
  useLayoutEffect(() => {
    if (isPressed.current) (field.current ?? opener.current)?.focus();
    // Cleared after each switch, so that a later one without a press, such as a provider's demand
    // for an address, leaves the focus where the user is typing.
    isPressed.current = false;
  }, [isOpen]);

  // Wraps an action as a click handler. The flag is set before the action runs, so the effect
  // finds it however soon the row is rendered again. Being a ref, it causes no render itself.
  const press = (action: () => void) => () => {
    isPressed.current = true;
    action();
  };

  return (
    <div class="swapAddress refund">
      {isOpen ? (
        <>
          <div class="swapLine">
            <label class="swapLabel" for="extRefundAddressInput">
              Refund
            </label>
            <span id="extRefundError" class={error ? "error" : "cautionText"} role="alert">
              {error || unseenNote}
            </span>
            {!isRequired && (
              <button
                id="extRefundCollapse"
                class="swapLink"
                type="button"
                onClick={press(actions.closeRefund)}
              >
                Remove
              </button>
            )}
          </div>
          <div class="input">
            <TypedInput
              id="extRefundAddressInput"
              class="mono"
              inputRef={field}
              value={address}
              placeholder={`Refund address (${isRequired ? "required" : "optional"})`}
              aria-describedby="extRefundError extRefundHint"
              aria-invalid={error !== ""}
              aria-required={isRequired}
              onType={actions.typeRefund}
            />
            <ScanButton
              getInput={() => field.current!}
              getTarget={() => ({
                network: asset.network,
                kind: "swap",
                refuse: (reason) => actions.refuseCode("refund", reason),
              })}
            />
          </div>
          <p id="extRefundHint" class="hint">
            {explanation}
          </p>
        </>
      ) : (
        <button
          ref={opener}
          id="extRefundToggle"
          class="swapLink"
          type="button"
          onClick={press(actions.openRefund)}
        >
          + Add refund address
        </button>
      )}
    </div>
  );
}

/**
 * An Ethereum wallet's address also works on the networks like Ethereum, but the application doesn't show what
 * arrives there. Returns a note if the address is the user's own on such a network, or "".
 */
function useUnseenNote(address: string, { network }: SwapAsset, ownAddress = ""): string {
  // False for Ethereum itself, even if the list contains it: money that arrives there does show,
  // so no note is needed.
  const isUnseen = network !== NETWORKS.ethereum.ticker && EVM_NETWORKS.includes(network);
  // A hook has to be called on every render, so null is passed on other networks instead of
  // skipping the call.
  const known = useKnownAddresses(isUnseen ? "ethereum" : null);
  const own = [ownAddress, ...known.map((wallet) => wallet.address)];
  // The check for a blank address matters because `ownAddress` may be an empty string, which an
  // empty field could otherwise match.
  if (!isUnseen || !address.trim() || !own.some((one) => isSameText(one, address))) return "";
  return `Your own address: money sent over ${networkName(network)} doesn't show here.`;
}
