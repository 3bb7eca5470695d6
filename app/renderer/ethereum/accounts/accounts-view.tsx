import { View } from "../../lib/ui/view.js";

export function AccountsView() {
  const actions = (
    <>
      <p class="muted">Every account below comes from this wallet's recovery phrase.</p>
      <button id="btnAddEthAccount" class="button primary" type="button">
        Add account
      </button>
    </>
  );
  return (
    <View name="accounts" title="Accounts" actions={actions}>
      <p id="accountsError" class="error" role="alert" hidden />
      <section class="card">
        <header class="cardHeader">
          <h2>
            Total across accounts: <span id="accountsEthTotal" class="figures" />
          </h2>
          <span id="accountsScanning" class="hint" role="status" hidden>
            <span class="spinner" />
            Looking for accounts with activity on this seed…
          </span>
        </header>
        <ul id="accountsListEth" aria-label="Accounts" />
      </section>
      <p class="hint">
        Tokens that aren't on your token list don't count here. Open an account to look for them.
      </p>
      <p class="hint">
        Accounts that have never sent or received anything can't be detected automatically — they
        leave no trace on the blockchain. Use <strong>Add account</strong> to bring them back in the
        same order your other wallet created them.
      </p>
      <p class="hint">
        Further accounts from Ledger Live or Exodus have other addresses, so they can't be added
        here. Send their money here from there.
      </p>
    </View>
  );
}
