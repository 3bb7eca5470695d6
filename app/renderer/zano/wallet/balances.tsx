/** One card per asset. Hidden while no wallet is open. */
export function Balances() {
  return (
    <section id="walletBalancesCard" aria-label="Balances" hidden>
      <ul id="walletBalancesGrid" class="balances" />
      <p id="walletOtherAssets" class="hint" hidden />
    </section>
  );
}
