interface BalanceCardProps {
  /** The address of the coin's mark. */
  icon: string;
  ticker: string;
  /** Of one coin, where it is known. */
  price?: string;
  amount: string;
  /** What the amount is worth, and what can't be spent of it yet. */
  value?: string;
}

export function BalanceCard({ icon, ticker, price, amount, value = "—" }: BalanceCardProps) {
  return (
    <li class="card balanceCard">
      <div class="balanceHeader">
        <img class="coin" src={icon} alt="" />
        <h2>{ticker}</h2>
        {price && (
          <span class="hint figures" title={`Current spot price: ${price} per ${ticker}`}>
            {price}
          </span>
        )}
      </div>
      <p class="amount" style={{ "--characters": amount.length }}>
        {amount}
      </p>
      <p class="hint figures">{value}</p>
    </li>
  );
}
