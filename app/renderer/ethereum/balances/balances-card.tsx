import { Plus } from "lucide-static";
import { Card } from "../../lib/ui/card.js";
import { Icon } from "../../lib/ui/icon.js";

export function BalancesCard() {
  const actions = (
    <>
      <span id="accountsPendingRow" class="pendingSends" role="status" hidden>
        Pending sends: <strong id="accountsPendingBalance" />
      </span>
      <button id="btnAddToken" class="button outline compact" type="button">
        <Icon of={Plus} />
        Add token
      </button>
    </>
  );
  return (
    <Card title="Balance" isFlush actions={actions}>
      <ul id="ethTokensGrid" class="assetCells" aria-label="Balances" />
      <div id="hiddenHoldings" />
      <p id="hiddenTransfers" class="cardFootnote" hidden>
        Tokens that aren't on your token list are hidden, here and in the history.{" "}
        <button id="btnAddTransferredToken" type="button">
          Add token
        </button>
      </p>
      <p id="otherHoldings" class="cardFootnote" hidden>
        <span id="otherHoldingsText" />{" "}
        <button id="btnOtherHoldings" type="button">
          Show accounts
        </button>
      </p>
    </Card>
  );
}
