interface BalanceCardProps {
  /** The URL of the coin's logo. */
  icon?: string;
  /** The coin's ticker, or which of its balances this is. */
  title: string;
  /** The price of one coin, if known. */
  price?: string;
  amount: string;
  /** The amount's value, and how much of it can't be spent yet. */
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
