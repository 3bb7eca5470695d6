/*
 * Runs the network selector: it opens a chain, goes back, or moves the focus with the arrow keys.
 * The listeners are attached first, then start() reads the configuration and marks the options, so
 * the page already reacts while that is pending. Leaving goes through leave(), which keeps
 * isLeaving set while a request runs and after it has succeeded. openChain and goBack refuse to
 * begin while it is set.
 */
import { type Chain, toChain } from "../../contract/networks.js";
import { readConfiguration } from "../lib/page/configuration.js";
import { leaveStartPage } from "../lib/page/page-veil.js";
import { initAutoLock } from "../lib/session/auto-lock.js";

const root = document.documentElement;
const backButton = document.getElementById("networkBack") as HTMLButtonElement;
const options = [...document.querySelectorAll<HTMLButtonElement>("#networks button")];
const marks = [...document.querySelectorAll<HTMLElement>(".chainMark")];

let currentChain: Chain = "zano";
let cameFromWallet = false;
let isLeaving = false;

const chainOf = (option: HTMLButtonElement) => option.dataset.chain as Chain;

for (const option of options) {
  option.addEventListener("click", () => {
    // Unlike `disabled`, `ariaDisabled` doesn't stop clicks, so the check has to be made here.
    if (option.ariaDisabled !== "true") void openChain(chainOf(option));
  });
}
backButton.addEventListener("click", () => void goBack());
document.addEventListener("keydown", (event) => {
  if (event.key === "Escape") void goBack();
  if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
  event.preventDefault();
  moveFocus(event.key === "ArrowDown" ? 1 : -1);
});
// Wallet passwords may still be cached for switching between networks.
const forgetPasswords = () => zano.sessionClearVault();
initAutoLock({
  getMinutes: async () => (await readConfiguration()).autoLockMinutes,
  isUnlocked: () => false,
  onLock: forgetPasswords,
  forgetPasswords,
});
void start();

async function openChain(chain: Chain): Promise<void> {
  if (isLeaving) return;
  for (const option of options) {
    // The chosen option stays enabled while the others are disabled; a second click on it is
    // stopped by isLeaving.
    const isChosen = chainOf(option) === chain;
    option.disabled = !isChosen;
    option.classList.toggle("opening", isChosen);
  }
  showChain(chain);
  await leave(() => zano.openChain(chain));
  // Still set means that the page is on its way out, so the options stay as they are. Otherwise
  // the request failed, and the page returns to the current chain's look with all options enabled.
  if (isLeaving) return;
  showChain(currentChain);
  for (const option of options) {
    option.disabled = false;
    option.classList.remove("opening");
  }
}

/** Gives the page the network's colours and mark. */
function showChain(chain: Chain): void {
  root.dataset.chain = chain;
  for (const mark of marks) mark.classList.toggle("shown", mark.dataset.chain === chain);
}

async function leave(request: () => Promise<unknown>): Promise<void> {
  isLeaving = true;
  // The flag is set before the request, to block a second one in the meantime, and then takes the
  // result: false makes the page usable again.
  isLeaving = await leaveStartPage("select-network", request);
}

async function goBack(): Promise<void> {
  if (isLeaving) return;
  // Going back to the wallet means opening its chain again, with the same locking and the same
  // recovery.
  if (cameFromWallet) return openChain(currentChain);
  await leave(() => zano.showGetStarted());
}

function moveFocus(step: 1 | -1): void {
  const focused = options.findIndex((option) => option === document.activeElement);
  const last = options.length - 1;
  // With nothing focused, down starts at the first option and up at the last. Otherwise the index
  // is clamped and doesn't wrap: with two options, down from index 1 gives 2, which becomes 1
  // again.
  const next = focused < 0 ? (step > 0 ? 0 : last) : Math.min(Math.max(focused + step, 0), last);
  options[next]!.focus();
}

async function start(): Promise<void> {
  try {
    const [{ selectedChain, _networkSelectionSeen }, { availableChains }] = await Promise.all([
      readConfiguration(),
      zano.getPaths(),
    ]);
    // currentChain and cameFromWallet have to be set before the loop below, because showOption
    // reads both.
    currentChain = toChain(selectedChain);
    // There is no way back to a chain without a page.
    cameFromWallet = _networkSelectionSeen && availableChains.includes(currentChain);
    for (const option of options) showOption(option, availableChains.includes(chainOf(option)));
  } catch {
    // The selector works without the configuration: the main process refuses what it can't open.
  }
  // The user may have chosen a chain while the configuration was being read, and its colours must
  // not be replaced.
  if (!isLeaving) showChain(currentChain);
  backButton.ariaLabel = cameFromWallet ? "Back to wallet" : "Back to Get Started";
  backButton.hidden = false;
}

/** An option without a page stays focusable, so that a screen reader can read its tag. */
function showOption(option: HTMLButtonElement, isAvailable: boolean): void {
  const isCurrent = cameFromWallet && chainOf(option) === currentChain;
  if (isCurrent) option.ariaCurrent = "true";
  if (!isAvailable) option.ariaDisabled = "true";
  option.querySelector<HTMLElement>(".currentTag")!.hidden = !isCurrent;
  option.querySelector<HTMLElement>(".missingTag")!.hidden = isAvailable;
}
