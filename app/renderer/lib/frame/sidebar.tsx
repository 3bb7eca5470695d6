import {
  ArrowDownLeft,
  ArrowLeftRight,
  ArrowUpRight,
  History,
  Hourglass,
  Layers,
  Lock,
  Repeat,
  Settings,
  Wallet,
} from "lucide-static";
import type { Chain } from "../../../bridge/records/application.js";
import { Icon } from "../markup/icon.js";
import { SyncDetailsDialog } from "./sync-details-dialog.js";

interface NavigationItem {
  id: string;
  label: string;
  icon: string;
  /** Of use only with an open wallet: hidden until the page finds one. */
  needsWallet?: boolean;
}

const send = { id: "btnOpenSend", label: "Send", icon: ArrowUpRight, needsWallet: true };
const receive = { id: "btnOpenReceive", label: "Receive", icon: ArrowDownLeft, needsWallet: true };
const swap = { id: "navSwap", label: "Swap", icon: Repeat, needsWallet: true };
const settings = { id: "navSettings", label: "Settings", icon: Settings };
const account = { id: "navAccount", label: "Account", icon: Wallet };
const accounts = { id: "navAccounts", label: "Accounts", icon: Layers, needsWallet: true };
const wallet = { id: "navWallet", label: "Wallet", icon: Wallet };
const transactions = { ...wallet, label: "Transactions", icon: History, needsWallet: true };

interface SidebarTraits {
  navigation: NavigationItem[];
  /** Stands behind the account card's figure. */
  unit: string;
  /** What the card's badge speaks of: funds that can't be spent yet, or payments on their way. */
  badge: "Locked" | "Pending";
  /** The wallet reads the chain by itself and has progress to show. */
  scans: boolean;
}

const TRAITS: Record<Chain, SidebarTraits> = {
  zano: {
    navigation: [wallet, send, receive, swap, settings],
    unit: "qUSD",
    badge: "Locked",
    scans: true,
  },
  monero: {
    navigation: [account, send, receive, transactions, swap, settings],
    unit: "XMR",
    badge: "Locked",
    scans: true,
  },
  bitcoin: {
    navigation: [account, send, receive, swap, settings],
    unit: "BTC",
    badge: "Pending",
    scans: false,
  },
  ethereum: {
    navigation: [account, accounts, send, receive, swap, settings],
    unit: "ETH",
    badge: "Pending",
    scans: false,
  },
};

function AccountCard({ chain }: { chain: Chain }) {
  const { unit, badge } = TRAITS[chain];
  return (
    <section id="sidebarAccountCard" aria-label="Open wallet" hidden>
      <div class="accountLine">
        {chain !== "zano" && <span id="sidebarAccountIndexLabel">Wallet</span>}
        <span id="sidebarWalletName" />
        {/* The page sets its `title`, `aria-label` and how full it is, `--progress` from 0 to 1. */}
        <span id={`sidebar${badge}Badge`} class="balanceBadge" role="img" hidden>
          <Icon of={badge === "Locked" ? Lock : Hourglass} />
          <span id={`sidebar${badge}Pct`} />
        </span>
      </div>
      <div class="accountBalance">
        <span id="sidebarBalanceAmount" class="amount">
          —
        </span>{" "}
        <span id="sidebarBalanceTicker">{unit}</span>
      </div>
      <div id="sidebarBalanceSub" class="figures" />
    </section>
  );
}

function StatusCard({ chain }: { chain: Chain }) {
  const { scans } = TRAITS[chain];
  return (
    <div id="sidebarStatus" role="group" aria-label={scans ? "Wallet sync" : "Wallet status"}>
      <div id="sidebarStatusPill">
        <span id="sidebarStatusDot" class="statusDot bad" />
        <span id="sidebarStatusText">Offline</span>
      </div>
      {chain === "zano" && (
        <button id="sidebarSwitchNode" type="button" aria-label="Switch node">
          <Icon of={ArrowLeftRight} />
        </button>
      )}
      {scans && (
        <>
          <button id="sidebarSyncDetail" type="button" title="Show sync details">
            Sync details
          </button>
          <div id="sidebarSyncBar" class="progressBar" />
        </>
      )}
    </div>
  );
}

export function Sidebar({ chain }: { chain: Chain }) {
  const { navigation, scans } = TRAITS[chain];
  return (
    <aside class="sidebar" aria-label="Wallet">
      <AccountCard chain={chain} />
      <nav aria-label="Views">
        {navigation.map(({ id, label, icon, needsWallet }) => (
          <button
            id={id}
            class={needsWallet ? "navItem walletAction" : "navItem"}
            type="button"
            hidden={needsWallet}
          >
            <Icon of={icon} />
            {label}
          </button>
        ))}
        {chain === "zano" && <div data-plugin-nav-slot="" />}
      </nav>
      <StatusCard chain={chain} />
      {scans && <SyncDetailsDialog />}
      <button id="navLock" class="navItem" type="button" hidden>
        <Icon of={Lock} />
        <span class="navLabel">Lock wallet</span>
      </button>
    </aside>
  );
}
