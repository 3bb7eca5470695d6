// Fills the shared components as the pages' scripts do: through the ids of their elements.
import { render } from "preact";
import { CHAINS, NETWORKS, toChain } from "../../contract/networks.js";
import { toggleTheme } from "../lib/page/theme.js";
import { Choice } from "../lib/ui/choice.js";
import { showDropdown } from "../lib/ui/dropdown.js";
import { SummaryRows } from "../lib/ui/summary.js";
import { Frame } from "../lib/wallet-page/wallet-page.js";
import { COINS, SampleDialogs, Samples } from "./showcase-samples.js";

const byId = (id: string) => document.getElementById(id);
/**
 * Read from the address of the page, which is also where the chain switch at the end puts its
 * choice.
 */
const chain = toChain(new URLSearchParams(location.search).get("chain"));

document.documentElement.dataset.chain = chain;
// Preact draws the first time before render returns, so the lookups below find their elements.
// They have to stay after this call.
render(
  <Frame chain={chain} dialogs={<SampleDialogs />}>
    <Samples />
  </Frame>,
  document.body,
);

const AUTO_LOCK = [
  { value: "0", label: "Off" },
  { value: "10", label: "10 minutes" },
];
const CROSS_CHAIN = [
  { value: "never", label: "Off" },
  { value: "session", label: "While app is open" },
];

/**
 * Keyed by element id. Some texts depend on others: the "3%" here is repeated in the balance
 * badge's title, and the scan's 1,345,729 of 3,204,118 blocks make the 42% that its bar is set to,
 * with 1,858,389 to go.
 */
const TEXTS: Record<string, string> = {
  sidebarWalletName: "Savings",
  sidebarLockedPct: "3%",
  sidebarPendingPct: "1",
  sidebarBalanceAmount: "12,408.51",
  sidebarBalanceSub: "≈ $12,408.51",
  sidebarStatusText: "Connected",
  sidebarSyncDetail: "Block 3,204,118",
  unlockWalletName: "Savings",
  unlockWalletLabel: "Savings",
  unlockHint: "Password is not correct.",
  unlockLog: "Password is not correct.",
  unlockWalletPath: "~/Zuderud Eviduv/wallets/savings.zan",
  settingsInfoVersion: "v0.1.0",
  appVersionTag: "v0.1.0",
  settingsUpdateStatus: "You're on the latest version.",
  crossChainNote: "Unlock a wallet first. Turning this on asks for that wallet's password.",
  companionNote: "Zano Companion disabled.",
  passwordMessage: "Passwords do not match.",
  addWalletLog: "Generating new wallet…",
  logArea: "simplewallet: ready\nSaved settings.",
  scanBannerStatus: "42% · about 3 min left",
  scanBannerBlocks: "Block 1,345,729 of 3,204,118 · 1,858,389 to go",
  historyPageNums: "1",
  pwdConfirmError: "Incorrect password. Please try again.",
  syncDetailsHeadline: "Not responding",
  syncDetailsAdvice: "The wallet backend is running but no longer answering.",
  whatsNewVersion: "Wallet has been updated to v0.1.0.",
  updateReadyText: "Wallet v0.2.0 has been downloaded and is ready to install.",
  confirmAmount: "40 qUSD",
  confirmUsdValue: "≈ $40.00",
  confirmAlias: "@marta",
  confirmAddress: "ZxDk7uJgSxxTqQe7hHk1Lm5s6mWcVdYbE3r9pN2aTfKuoX4zC8vBwRi8fQ2",
  confirmNote: "Dinner on Friday",
  confirmAddressWarning:
    "This address was for one swap, which may already be paid. A second payment may be lost.",
  confirmRepeatWarning: "An earlier payment to this recipient may have gone out.",
};
for (const [id, text] of Object.entries(TEXTS)) {
  const element = byId(id);
  // An id without an element is skipped here, whereas the lookups marked with "!" further down
  // throw and stop the rest of the script.
  if (element) element.textContent = text;
}

const CLASSES: Record<string, string> = {
  sidebarStatusDot: "statusDot ok",
  syncDetailsDot: "statusDot bad",
  unlockHint: "messageLine error",
  unlockLog: "messageLine error",
  crossChainNote: "settingsRowNote problem",
};
// Replaces the whole class attribute, so each entry has to repeat the base class, such as
// "statusDot", besides the one for the state.
for (const [id, classes] of Object.entries(CLASSES)) byId(id)?.setAttribute("class", classes);

// Shows everything that a page would only show at times.
for (const element of document.querySelectorAll("[hidden]:not(.assetDropdownPanel)")) {
  // querySelectorAll returns a fixed list, so an element that stops matching during the loop
  // doesn't make it skip the next one. Dropdown panels are left out, as they would otherwise all
  // stand open.
  element.removeAttribute("hidden");
}
for (const view of document.querySelectorAll(".view")) view.classList.remove("hidden");
document.querySelector(".navItem")!.ariaCurrent = "page";
byId("scanBanner")!.dataset.open = "true";
byId("scanBannerFill")!.style.width = "42%";
const badge = document.querySelector<HTMLElement>(".balanceBadge")!;
badge.title = "3% of balance locked\nUnlocks in ~6 min";
// The title has a line break for the tooltip; the label turns it into a sentence break: "3% of
// balance locked. Unlocks in ~6 min".
badge.ariaLabel = badge.title.replaceAll("\n", ". ");
badge.style.setProperty("--progress", "0.4");
byId("confirmAssetIcon")!.setAttribute("src", "../assets/qusd.svg");

const unlockNote = document.createElement("p");
unlockNote.className = "unlockNote";
unlockNote.textContent =
  "“Confirm password to send” is off: sending from this wallet does not ask for your password.";
byId("unlockNotes")!.append(unlockNote);

const syncRows = byId("syncDetailsRows");
if (syncRows) {
  const rows = [
    { label: "Wallet block", value: "3,204,118" },
    { label: "Last response", value: "4 min ago" },
  ];
  render(<SummaryRows rows={rows} />, syncRows);
}

// The last argument is the value to select, so it has to be one of the values in the list before
// it.
showDropdown(byId("sendAssetSelect")!, COINS, "qUSD");
showDropdown(byId("autoLockSelect")!, AUTO_LOCK, "10");
showDropdown(byId("crossChainSelect")!, CROSS_CHAIN, "never");

const dialogs = byId("dialogsView")!;
for (const dialog of document.querySelectorAll("dialog")) {
  // Appending moves the dialog out of its old place.
  dialogs.append(dialog);
  // Setting open shows a dialog without making it modal, so they can all be open at once and the
  // page around them still takes clicks. showModal would make the rest of the page inert.
  dialog.open = true;
}

// The unlock prompt is shown among the dialogs until the wallet is locked.
const prompt = byId("unlockOverlay")!;
prompt.classList.remove("hidden");
dialogs.append(prompt);
// An element has only one place in the document, so these two handlers carry the same prompt back
// and forth: locking moves it to the end of the body, unlocking returns it to the dialogs.
byId("navLock")!.addEventListener("click", () => document.body.append(prompt));
byId("btnUnlock")!.addEventListener("click", () => dialogs.append(prompt));

/**
 * A container of its own, because render takes charge of what is inside the element it is given.
 */
const chains = document.createElement("div");
byId("btnWalletSwitch")!.before(chains);
/**
 * Inside the callback, chain is the one being listed; the chosen one in the next line is the
 * page's own chain.
 */
const options = CHAINS.map((chain) => ({ value: chain, label: NETWORKS[chain].name }));
render(<Choice label="Chain" attribute="data-to" chosen={chain} options={options} />, chains);
// One listener serves all the buttons. The name "data-to" given to Choice is what dataset reads as
// "to", so the two have to change together. A click beside the buttons finds no value and does
// nothing.
chains.addEventListener("click", ({ target }) => {
  const { to } = (target as HTMLElement).dataset;
  // Setting search loads the page anew, so "chain=monero" is read by toChain at the top and
  // everything is drawn for that chain. That is why the choice needn't be updated here.
  if (to) location.search = `chain=${to}`;
});

byId("btnThemeToggle")!.addEventListener("click", toggleTheme);
