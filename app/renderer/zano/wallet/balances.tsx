/** One card an asset. Hidden until the balances are known. */
export function Balances() {
  return (
    <section id="walletBalancesCard" aria-label="Balances" hidden>
      <ul id="walletBalancesGrid" class="balances" />
    </section>
  );
}
