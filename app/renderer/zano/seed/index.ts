// Shows a wallet's seed: to write it down when the wallet is new, and later, with its keys, on request.
import { h, render } from "preact";
import { createLogger } from "../../lib/logger.js";
import { SeedWords } from "../../lib/seed/seed-words.js";
import { $, copyText, setText } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { getSessionPassword, state } from "../state.js";

const SEED_WORD_RE = /^[a-z]+$/;
const MIN_WORDS = 24;
const MAX_WORDS = 26;
/** Over which the wallet program may spread a seed. */
const MAX_LINES = 4;

/** What the panel shows beside the seed, by the key of its Copy button, and where. */
const PANEL_TEXTS = {
  address: "skAddress",
  viewSecret: "skViewSecret",
  viewPublic: "skViewPublic",
  spendSecret: "skSpendSecret",
  spendPublic: "skSpendPublic",
};
type PanelValues = Record<"seed" | keyof typeof PANEL_TEXTS, string>;

const log = createLogger("seed");
/** Empty while the panel is closed. */
let panelValues: Partial<PanelValues> = {};
/** An export belongs to one opening of the warning. */
let openings = 0;
let isExporting = false;

export interface NewWallet {
  walletFile: string;
  password: string;
  name: string;
}

/**
 * The seed in what the wallet program printed, or nothing where more than one could be meant. A line
 * that holds anything but words lends none to a seed.
 */
export function extractSeedWords(stdoutText: string): string[] {
  const lines = stdoutText.split("\n").map(readWords);
  const candidates = new Set<string>();
  for (const start of lines.keys()) {
    const words: string[] = [];
    for (const line of lines.slice(start, start + MAX_LINES)) {
      if (words.length && !line.length) break;
      words.push(...line);
      if (words.length >= MIN_WORDS && words.length <= MAX_WORDS) candidates.add(words.join(" "));
    }
  }
  const [seed, other] = candidates;
  return seed && !other ? seed.split(" ") : [];
}

/** Fills the view in which the user writes the seed down. */
export async function showSeedBackupForWallet(wallet: NewWallet): Promise<void> {
  const { walletFile, password, name } = wallet;
  setText($("seedBackupMeta"), `${name || "Wallet"} · ${walletFile}`);
  setText($("seedBackupStatus"), "");
  $<HTMLInputElement>("seedBackupAck").checked = false;
  $("btnSeedBackupContinue").toggleAttribute("disabled", true);
  renderSeedWordsInto($("seedBackupWords"), []);

  const { output } = await zano.walletShowSeed({ walletFile, password });
  const words = extractSeedWords(output);
  if (!words.length) throw new Error("Could not parse seed phrase output safely.");
  renderSeedWordsInto($("seedBackupWords"), words);
}

/** Asks for the password before anything is shown. */
export function viewSeedPhraseFlow(): void {
  if (!getSessionPassword()) return;
  openings += 1;
  emptyWarning();
  $("seedLoadingRow").toggleAttribute("hidden", true);
  $<HTMLDialogElement>("seedWarningDialog").showModal();
  $("seedConfirmPassword").focus();
}

export function wipeSeedKeysPanel(): void {
  panelValues = {};
  renderSeedWordsInto($("skSeedWords"), []);
  for (const id of Object.values(PANEL_TEXTS)) setText($(id), "");
  setLine("seedKeysStatus", "");
}

export async function handleConfirmViewSeed(): Promise<void> {
  const password = getSessionPassword();
  if (!password) return;
  const field = $<HTMLInputElement>("seedConfirmPassword");
  const typed = field.value;
  emptyWarning();
  if (typed === password) {
    wipeSeedKeysPanel();
    return exportSecrets(password);
  }
  const problem = typed
    ? "Incorrect password. Please try again."
    : "Enter your wallet password to continue.";
  setLine("seedConfirmError", problem);
  field.focus();
}

export function initSeedViews(): void {
  const confirmButton = $<HTMLButtonElement>("btnConfirmViewSeed");
  $("btnViewSeed").addEventListener("click", viewSeedPhraseFlow);
  confirmButton.addEventListener("click", () => void confirmOnce());
  const field = $("seedConfirmPassword");
  field.addEventListener("input", () => {
    setLine("seedConfirmError", "");
    updateSeedConfirmEnabled();
  });
  field.addEventListener("keydown", (event) => {
    if (event.key !== "Enter") return;
    // It would press the form's first button, which is Cancel.
    event.preventDefault();
    confirmButton.click();
  });
  const warning = $<HTMLDialogElement>("seedWarningDialog");
  warning.addEventListener("close", () => {
    // The event may come after the next opening.
    if (!warning.open) emptyWarning();
  });

  const panel = $("seedKeysDialog");
  panel.addEventListener("close", wipeSeedKeysPanel);
  panel.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest<HTMLElement>("[data-copy]");
    const key = button?.dataset.copy as keyof PanelValues | undefined;
    if (key) void copyText(panelValues[key] ?? "", button);
  });
}

function readWords(line: string): string[] {
  const pieces = line.trim().toLowerCase().split(/\s+/);
  return pieces.every((piece) => SEED_WORD_RE.test(piece)) ? pieces : [];
}

function renderSeedWordsInto(element: HTMLElement | null, words: string[]): void {
  // Rendered apart: what it is rendered into remembers the words, also after it was emptied.
  const list = document.createElement("ol");
  render(h(SeedWords, { words }), list);
  element?.replaceChildren(...list.childNodes);
}

function emptyWarning(): void {
  $<HTMLInputElement>("seedConfirmPassword").value = "";
  setLine("seedConfirmError", "");
  updateSeedConfirmEnabled();
}

/** Shows or hides a line that says something only at times. */
function setLine(id: string, text: string): void {
  setText($(id), text);
  $(id).toggleAttribute("hidden", !text);
}

function updateSeedConfirmEnabled(): void {
  const isTyped = $<HTMLInputElement>("seedConfirmPassword").value !== "";
  $("btnConfirmViewSeed").toggleAttribute("disabled", !isTyped || isExporting);
}

async function exportSecrets(password: string): Promise<void> {
  const opening = openings;
  const warning = $<HTMLDialogElement>("seedWarningDialog");
  const isWanted = () => warning.open && opening === openings;
  $("seedLoadingRow").toggleAttribute("hidden", false);
  try {
    const walletFile = state.currentWalletFile || (await zano.getPaths()).walletPath;
    const { seedOutput, ...keys } = await zano.walletShowSecrets({ walletFile, password });
    if (!isWanted()) return;
    const seed = extractSeedWords(seedOutput).join(" ");
    fillSeedKeysPanel({ ...keys, seed, address: state.walletAddress });
    warning.close();
    $<HTMLDialogElement>("seedKeysDialog").showModal();
  } catch (error) {
    log.warn("export failed:", error);
    if (isWanted()) setLine("seedConfirmError", (error as Error).message);
  } finally {
    if (opening === openings) $("seedLoadingRow").toggleAttribute("hidden", true);
  }
}

function fillSeedKeysPanel(values: PanelValues): void {
  panelValues = values;
  renderSeedWordsInto($("skSeedWords"), values.seed ? values.seed.split(" ") : []);
  if (!values.seed) setLine("seedKeysStatus", "Could not parse the seed phrase output.");
  for (const [key, id] of Object.entries(PANEL_TEXTS)) {
    setText($(id), values[key as keyof PanelValues]);
  }
}

async function confirmOnce(): Promise<void> {
  isExporting = true;
  await runSingleFlight("view-seed", handleConfirmViewSeed, {
    buttonId: "btnConfirmViewSeed",
    pendingLabel: "Loading...",
  });
  isExporting = false;
  updateSeedConfirmEnabled();
}
