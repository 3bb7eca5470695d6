import { COINGECKO_URL } from "../../bridge/build-settings.js";
import { WalletPage } from "../lib/page/wallet-page.js";
import { WelcomeView } from "../lib/session/welcome-markup.js";
import { RescanDialog } from "../lib/wallet-program/rescan-dialog.js";
import { SeedDialogs } from "./seed/seed-dialogs.js";
import { CreateWalletView, RestoreWalletView } from "./session/new-wallet-views.js";
import { SettingsView } from "./settings/settings.js";

export default function MoneroPage() {
  return (
    <WalletPage
      chain="monero"
      hosts={{ requests: [COINGECKO_URL] }}
      dialogs={
        <>
          <SeedDialogs />
          <RescanDialog cost="The wallet will be unavailable until the scan finishes, which can take a while on a large wallet." />
        </>
      }
    >
      <WelcomeView text="Your private Monero wallet. Create or restore one to get started." />
      <CreateWalletView />
      <RestoreWalletView />
      <SettingsView />
    </WalletPage>
  );
}
