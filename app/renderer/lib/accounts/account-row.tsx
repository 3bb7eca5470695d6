/*
 * Draws one account as a list item with three buttons side by side: choose, rename and copy. They
 * are siblings because HTML doesn't allow a button within a button, and so a click on rename or
 * copy doesn't also choose the account. The row keeps no state: the parent passes in what is shown
 * and reacts to the callbacks, while copying is handled here.
 */
import { Copy, Pencil } from "lucide-static";
import { useLayoutEffect, useRef } from "preact/hooks";
import { setAddressTip } from "../addresses/address-tip.js";
import { copyText } from "../ui/dom.js";
import { IconButton } from "../ui/icon-button.js";
import { Icon } from "../ui/icon.js";

interface AccountRowProps {
  index: number;
  label: string;
  address: string;
  /** The shortened address; the tip shows it in full. */
  shortAddress: string;
  /** The account's balance. */
  amount: string;
  isActive: boolean;
  /** The label of the rename button. */
  renameLabel: string;
  onSelect: () => void;
  onRename: () => void;
}

/** One of the accounts that the user can choose from. */
export function AccountRow(props: AccountRowProps) {
  const { index, label, address, shortAddress, amount, isActive } = props;
  const row = useRef<HTMLButtonElement>(null);
  const shownAddress = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    // Passing the row lets keyboard focus on the button bring up the tip, since the address itself
    // is a span that can't be focused. Runs again only for a new address, which also hides a tip
    // still open for the old one.
    setAddressTip(shownAddress.current!, address, { row: row.current });
  }, [address]);
  return (
    <li class="accountRow" aria-current={isActive}>
      <button ref={row} class="row" type="button" onClick={props.onSelect}>
        <span class="disc">#{index}</span>
        <span class="rowText rowTitle" title={label}>
          {label}
        </span>
        <span ref={shownAddress} class="accountAddress mono">
          {shortAddress}
        </span>
        <span class="rowEnd figures">{amount}</span>
      </button>
      <IconButton icon={Pencil} label={props.renameLabel} onClick={props.onRename} />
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
