import type { ComponentChildren } from "preact";
import type { Chain } from "../../../contract/networks.js";
import { pageFileUrl } from "../page/asset-url.js";
import { PRODUCT_NAME } from "../page/branding.js";
import { Sidebar } from "../page/sidebar.js";
import { TopBar } from "../page/top-bar.js";
import { SeedBackupView } from "../seed/seed-backup.js";
import { PasswordDialog } from "../session/password-dialog.js";
import { UnlockPrompt } from "../session/unlock-prompt.js";
import { Page, type PageHosts } from "../ui/page.js";
import { UpdateReadyDialog, WhatsNewDialog } from "../updates/application-dialogs.js";

interface FrameProps {
  chain: Chain;
  /** The page's own dialogs, in addition to those that every wallet page has. */
  dialogs?: ComponentChildren;
  /** The views, each a `View` or a `FormView`. */
  children: ComponentChildren;
}

/** Everything that a wallet page shows. */
export function Frame({ chain, dialogs, children }: FrameProps) {
  return (
    <>
      <TopBar chain={chain} />
      <Sidebar chain={chain} />
      <main>
        {children}
        <SeedBackupView />
      </main>
      <UnlockPrompt chain={chain} />
      {dialogs}
      <PasswordDialog />
      <WhatsNewDialog />
      <UpdateReadyDialog />
    </>
  );
}

interface WalletPageProps extends FrameProps {
  hosts?: PageHosts;
}

/** The document of a chain's page, `index.page.tsx`, with `index.css` and `index.ts` beside it. */
export function WalletPage({ chain, hosts, ...frame }: WalletPageProps) {
  return (
    <Page
      title={PRODUCT_NAME}
      chain={chain}
      hosts={hosts}
      headScript={pageFileUrl("lib/page/wallet-page-head.js")}
      styleSheet="./index.css"
      script="./index.js"
    >
      <Frame chain={chain} {...frame} />
    </Page>
  );
}
