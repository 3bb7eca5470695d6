// Finds whom the Send form's address field stands for: the address of an alias, or the alias of an
// address. What was found is used for paying, so it never outlives the text that it was found for.
import type { AliasAnswer } from "../../../bridge/records/zano.js";
import { setAddressTip } from "../../lib/addresses/address-tip.js";
import { createLogger } from "../../lib/logger.js";
import { $ } from "../../lib/ui/dom.js";
import { state, currentSession } from "../state.js";

type AliasStatus = "idle" | "invalid" | "resolving" | "resolved" | "not-found" | "error";

const DEBOUNCE_MS = 350;
const ALIAS_RE = /^[a-z0-9.-]{1,25}$/;
const ZANO_ADDRESS_RE = /^(Zx|aZ|iZ|aiZ)[1-9A-HJ-NP-Za-km-z]{88,}$/;
const CACHE_MAX = 200;
const ADDRESS_END_CHARS = 4;

const log = createLogger("alias");
const addressByAlias = new Map<string, string>();
/** An address without an alias has "". */
const aliasByAddress = new Map<string, string>();
let calls = 0;
let timer: ReturnType<typeof setTimeout> | undefined;

/** For every change of the field's text. */
export function resolveAliasDebounced(text: string): void {
  const recipient = text.trim();
  clearTimeout(timer);
  calls += 1;
  state.resolvedAlias = null;
  if (ZANO_ADDRESS_RE.test(recipient)) return lookUpAddress(recipient);
  if (!recipient.startsWith("@")) return hideStatus();
  const alias = recipient.slice(1).toLowerCase();
  if (!alias) return setStatus("idle", "Type a name");
  if (!ALIAS_RE.test(alias)) return setStatus("invalid", "Invalid alias");
  lookUpAlias(alias);
}

function lookUpAddress(address: string): void {
  hideStatus();
  const known = aliasByAddress.get(address);
  if (known !== undefined) return showAlias(known, address);
  askLater(
    () => zano.getAliasByAddress(address),
    (answer) => {
      if (!answer?.ok) return;
      const alias = answer.aliases.find((name) => ALIAS_RE.test(name)) ?? "";
      remember(aliasByAddress, address, alias);
      showAlias(alias, address);
    },
  );
}

function hideStatus(): void {
  const chip = $("sendAliasStatus");
  chip.hidden = true;
  delete chip.dataset.state;
  chip.replaceChildren();
}

function showAlias(alias: string, address: string): void {
  if (!alias) return;
  state.resolvedAlias = { alias, address };
  setStatus("resolved", makeTip(`@${alias}`, address));
}

function setStatus(status: AliasStatus, ...content: (Node | string)[]): void {
  const chip = $("sendAliasStatus");
  chip.hidden = false;
  chip.dataset.state = status;
  chip.replaceChildren(...content);
}

function makeTip(text: string, address: string): HTMLElement {
  const code = document.createElement("code");
  code.textContent = text;
  code.tabIndex = 0;
  setAddressTip(code, address);
  return code;
}

/** Asks when the typing pauses. An answer for another text, wallet or session is dropped. */
function askLater<Answer>(
  request: () => Promise<Answer>,
  use: (answer: Answer | null) => void,
): void {
  const call = calls;
  const isCurrent = currentSession();
  const ask = async () => {
    const answer = await request().catch(() => null);
    if (call === calls && isCurrent()) use(answer);
  };
  timer = setTimeout(() => void ask(), DEBOUNCE_MS);
}

function remember(cache: Map<string, string>, key: string, value: string): void {
  cache.delete(key);
  cache.set(key, value);
  if (cache.size > CACHE_MAX) cache.delete(cache.keys().next().value!);
}

function lookUpAlias(alias: string): void {
  const known = addressByAlias.get(alias);
  if (known) return showAddress(alias, known);
  setStatus("resolving", "Resolving…");
  const use = (answer: AliasAnswer | null) => {
    if (answer?.ok) {
      log.debug("found", alias);
      remember(addressByAlias, alias, answer.address);
      showAddress(alias, answer.address);
    } else if (answer?.notFound) setStatus("not-found", "Alias not found");
    else setStatus("error", "Lookup failed");
  };
  askLater(() => zano.resolveAlias(alias), use);
}

function showAddress(alias: string, address: string): void {
  state.resolvedAlias = { alias, address };
  setStatus("resolved", "→ ", makeTip(shorten(address), address));
}

function shorten(address: string): string {
  return `${address.slice(0, ADDRESS_END_CHARS)}...${address.slice(-ADDRESS_END_CHARS)}`;
}
