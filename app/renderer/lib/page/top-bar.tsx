import { ChevronDown, Sun, Wallet } from "lucide-static";
import type { Chain } from "../../../contract/networks.js";
import { Icon } from "../ui/icon.js";
import { BRAND } from "./branding.js";

export function TopBar({ chain }: { chain: Chain }) {
  const { logoUrl, title, tagline } = BRAND[chain];
  return (
    <header class="topbar">
      <img id="zanoLogo" src={logoUrl} alt={title} />
      <span class="title">{title}</span>
      <span id="brandTagline">{tagline}</span>
      <button
        id="btnWalletSwitch"
        class="button outline"
        type="button"
        title="Wallets"
        data-busy-disable
      >
        <Icon of={Wallet} />
        Wallets
        <Icon of={ChevronDown} />
      </button>
      <button
        id="btnThemeToggle"
        class="button outline iconOnly"
        type="button"
        aria-label="Switch theme"
      >
        <Icon of={Sun} />
      </button>
    </header>
  );
}
