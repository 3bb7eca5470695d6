interface BalanceCardProps {
  /** The address of the coin's mark. */
  icon?: string;
  /** The coin's ticker, or which of its balances this is. */
  title: string;
  /** Of one coin, where it is known. */
  price?: string;
  amount: string;
  /** What the amount is worth, and what can't be spent of it yet. */
  value?: string;
}

export function BalanceCard({ icon, title, price, amount, value = "—" }: BalanceCardProps) {
  return (
    <li class="card balanceCard">
      <div class="balanceHeader">
        {icon && <img class="coin" src={icon} alt="" />}
        <h2>{title}</h2>
        {price && (
          <span class="hint figures" title={`Current spot price: ${price} per ${title}`}>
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
