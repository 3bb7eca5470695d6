import { Card } from "../../lib/ui/card.js";

export function BalancesCard() {
  return (
    <Card title="Balance" isFlush>
      <ul id="balances" aria-label="Balances" />
    </Card>
  );
}
