import type { ComponentChildren } from "preact";
import type { Chain } from "../../../bridge/records/application.js";
import { BRAND } from "../branding.js";
import { Page, type PageHosts } from "../markup/page.js";
import { UpdateReadyDialog, WhatsNewDialog } from "./application-dialogs.js";
import { PasswordDialog } from "./password-dialog.js";
import { Sidebar } from "./sidebar.js";
import { TopBar } from "./top-bar.js";
import { UnlockPrompt } from "./unlock-prompt.js";

interface FrameProps {
  chain: Chain;
  /** The page's own dialogs. Those that every wallet page has are there already. */
  dialogs?: ComponentChildren;
  /** The views: one `View` or `FormView` each. */
  children: ComponentChildren;
}

/** All that a wallet page shows. */
export function Frame({ chain, dialogs, children }: FrameProps) {
  return (
    <>
      <TopBar chain={chain} />
      <Sidebar chain={chain} />
      <main>{children}</main>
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
  const renderer = chain === "zano" ? "./" : "../";
  return (
    <Page
      title={BRAND[chain].title}
      chain={chain}
      icon={BRAND[chain].logoUrl}
      hosts={hosts}
      headScript={`${renderer}wallet-page-head.js`}
      styleSheet="./index.css"
      script="./index.js"
    >
      <Frame chain={chain} {...frame} />
    </Page>
  );
}
