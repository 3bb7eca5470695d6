import { COINGECKO_URL } from "../../bridge/build-settings.js";
import { WalletPage } from "../lib/page/wallet-page.js";
import { WelcomeView } from "../lib/session/welcome-markup.js";

export default function MoneroPage() {
  return (
    <WalletPage chain="monero" hosts={{ requests: [COINGECKO_URL] }}>
      <WelcomeView text="Your private Monero wallet. Create or restore one to get started." />
    </WalletPage>
  );
}
