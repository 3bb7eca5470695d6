// Resolves what is typed into an address field: an alias to its address, or an address to its alias.
// Payments use the result, so it never outlives the text that it was found for.
import type { AliasAnswer } from "../../contract/records/zano.js";
import { ZANO_ALIAS_RE } from "../../contract/zano-recipient.js";
import { setAddressTip } from "../lib/addresses/address-tip.js";
import { shortenAddress } from "../lib/addresses/shorten-address.js";
import { createLogger } from "../lib/logger.js";
import { $ } from "../lib/ui/dom.js";
import { currentSession } from "./state.js";

export interface FoundRecipient {
  /** Without the leading @. */
  alias: string;
  address: string;
}

interface RecipientLookupOptions {
  /** The id of the chip in the field. */
  statusId: string;
  isAddress: (text: string) => boolean;
  /** Gets null at every change of the text, and the recipient once both alias and address are known. */
  onFound: (recipient: FoundRecipient | null) => void;
  /** The chip's text for an address without an alias. Without this text, the chip hides. */
  addressText?: string;
  /** The chip's text for anything that is neither an address nor an alias. */
  otherText?: string;
}

type AliasStatus =
  "idle" | "invalid" | "resolving" | "resolved" | "not-found" | "unconfirmed" | "error";

export const UNCONFIRMED_ALIAS_TEXT =
  "This alias couldn't be confirmed: no two Zano nodes name the same address for it. Try again in a minute, or enter the person's address instead.";

const DEBOUNCE_MS = 350;
const CACHE_MAX = 200;

const log = createLogger("alias");
/** The value is "" for an address without an alias. */
const aliasByAddress = new Map<string, string>();

/** Returns the function to call with every change of the field's text. */
export function createRecipientLookup(options: RecipientLookupOptions) {
  const { statusId, isAddress, onFound, addressText = "", otherText = "" } = options;
  let calls = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function lookUp(text: string): void {
    const recipient = text.trim();
    clearTimeout(timer);
    calls += 1;
    onFound(null);
    if (isAddress(recipient)) return lookUpAddress(recipient);
    if (!recipient.startsWith("@")) return setStatus("idle", recipient && otherText);
    const alias = recipient.slice(1).toLowerCase();
    if (!alias) return setStatus("idle", "Type a name");
    if (!ZANO_ALIAS_RE.test(alias)) return setStatus("invalid", "Invalid alias");
    lookUpAlias(alias);
  }

  function lookUpAddress(address: string): void {
    setStatus("resolved", addressText);
    const known = aliasByAddress.get(address);
    if (known !== undefined) return showAlias(known, address);
    askLater(
      () => zano.getAliasByAddress(address),
      (answer) => {
        if (!answer?.ok) return;
        const alias = answer.aliases.find((name) => ZANO_ALIAS_RE.test(name)) ?? "";
        remember(address, alias);
        showAlias(alias, address);
      },
    );
  }

  function showAlias(alias: string, address: string): void {
    if (!alias) return;
    onFound({ alias, address });
    setStatus("resolved", makeTip(`@${alias}`, address));
  }

  /** Never cached: the alias's owner may have moved it to another address. */
  function lookUpAlias(alias: string): void {
    setStatus("resolving", "Resolving…");
    const use = (answer: AliasAnswer | null) => {
      if (answer?.ok) {
        log.debug("found", alias);
        showAddress(alias, answer.address);
      } else if (answer?.notFound) setStatus("not-found", "Alias not found");
      else if (answer?.isUnconfirmed) setStatus("unconfirmed", "Not confirmed");
      else setStatus("error", "Lookup failed");
    };
    askLater(() => zano.resolveAlias(alias), use);
  }

  function showAddress(alias: string, address: string): void {
    onFound({ alias, address });
    setStatus("resolved", "→ ", makeTip(shortenAddress(address, 4, 4, "..."), address));
  }

  /** Asks when typing pauses. Ignores an answer for an earlier text, wallet or session. */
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

  /** Hides the chip when there is nothing to say. */
  function setStatus(status: AliasStatus, ...content: (Node | string)[]): void {
    const chip = $(statusId);
    chip.replaceChildren(...content);
    chip.hidden = chip.textContent === "";
    chip.dataset.state = status;
  }

  return lookUp;
}

function makeTip(text: string, address: string): HTMLElement {
  const code = document.createElement("code");
  code.textContent = text;
  code.tabIndex = 0;
  setAddressTip(code, address);
  return code;
}

function remember(address: string, alias: string): void {
  aliasByAddress.delete(address);
  aliasByAddress.set(address, alias);
  if (aliasByAddress.size > CACHE_MAX) aliasByAddress.delete(aliasByAddress.keys().next().value!);
}
