import { CircleCheck, CircleX } from "lucide-static";
import type { StatusChip, SwapStatusLine } from "../../swap/status-line.js";
import { Icon } from "../../ui/icon.js";

/** The status of an order, with the transaction that shows it. */
export function StatusLine({ state, message, chip }: SwapStatusLine) {
  return (
    <>
      <div id="extStatusLine" class="swapStatus" data-state={state}>
        {state === "active" && <span class="spinner" />}
        {state === "done" && <Icon of={CircleCheck} />}
        {state === "error" && <Icon of={CircleX} />}
        <p id="extStatusMessage" role="status">
          {message}
        </p>
      </div>
      {chip && <Transaction {...chip} />}
    </>
  );
}

function Transaction({ id, text, url }: StatusChip) {
  const given = { id: "extStatusTx", class: "swapStatusTx mono", title: id };
  if (!url) return <span {...given}>{text}</span>;
  return (
    <a {...given} href={url} target="_blank">
      {text}
    </a>
  );
}
