// Shows hidden tokens again, removes those that the user added, and adds a token by its contract's address, after
// showing the user what the contract says about itself.
import { useRef, useState } from "preact/hooks";
import type { TokenBalance, TokenMetadata } from "../../../contract/records/ethereum.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { $, submitOnEnter } from "../../lib/ui/dom.js";
import { TextField } from "../../lib/ui/fields.js";
import { renderDialog } from "../../lib/ui/show-dialog.js";
import { formatTokenHolding } from "../amounts.js";
import { refreshHistory } from "../history/rows.js";
import { findToken } from "../send/asset.js";
import { currentSession, state } from "../state.js";
import { TokenIcon } from "../token-icon.js";
import { describeImitation, namesWebsite, tokenName } from "../token-name.js";
import { readBalance, sortByValue } from "./portfolio.js";
import { UnlistedHoldings } from "./unlisted-holdings.js";

interface Progress {
  status?: string;
  problem?: string;
  candidate?: TokenMetadata;
}

const DIALOG_ID = "addTokenDialog";
const TYPING_PAUSE_MS = 400;
const CONTRACT_ADDRESS = /^0x[0-9a-f]{40}$/i;

let openings = 0;

export function openAddTokenDialog(): void {
  openings++;
  const dialog = renderAddTokenDialog();
  submitOnEnter(dialog);
  dialog.showModal();
  dialog.querySelector("input")!.focus();
}

/** Called when the tokens or their balances have changed. */
export function updateAddTokenDialog(): void {
  if (openings) renderAddTokenDialog();
}

function renderAddTokenDialog(): HTMLDialogElement {
  // A new key resets the dialog's state.
  return renderDialog(<AddTokenDialog key={`${openings}`} />, DIALOG_ID);
}

function AddTokenDialog() {
  const [{ status, problem, candidate }, setProgress] = useState<Progress>({});
  const [isChanging, setChanging] = useState(false);
  /** Only the answer for the latest text counts. */
  const lookup = useRef(0);
  // A token that is being added is listed before the dialog closes.
  const known = candidate && findToken(candidate.address);
  const isListed = Boolean(!isChanging && known && !known.hidden);

  function look(text: string): void {
    const own = ++lookup.current;
    const address = text.trim();
    if (!address) return setProgress({});
    if (!CONTRACT_ADDRESS.test(address)) {
      const expected = "expected 0x followed by 40 hex characters";
      return setProgress({ problem: `That doesn't look like a contract address — ${expected}.` });
    }
    setProgress({ status: "Reading the contract on-chain…" });
    setTimeout(() => {
      if (own === lookup.current) void readContract(address, own);
    }, TYPING_PAUSE_MS);
  }

  function choose(address: string): void {
    $<HTMLInputElement>("addTokenAddress").value = address;
    look(address);
  }

  async function readContract(address: string, own: number): Promise<void> {
    const progress = await eth.tokenMeta(address).then(
      (candidate): Progress => ({ candidate }),
      (error: unknown): Progress => ({
        problem:
          messageOf(error) || "Could not read that contract — it may not be an ERC-20 token.",
      }),
    );
    if (own === lookup.current) setProgress(progress);
  }

  async function add(address: string): Promise<void> {
    const isCurrent = currentSession();
    setChanging(true);
    setProgress({ candidate, status: "Adding token…" });
    try {
      await eth.addToken(address);
      // The history may have hidden the token's transfers.
      void refreshHistory().catch(() => {});
      if (isCurrent()) document.querySelector<HTMLDialogElement>(`#${DIALOG_ID}`)!.close();
    } catch (error) {
      setProgress({ candidate, problem: messageOf(error) || "Could not add that token." });
    } finally {
      setChanging(false);
    }
  }

  async function remove({ address }: TokenBalance): Promise<void> {
    const isCurrent = currentSession();
    setChanging(true);
    // The user may be looking up another token meanwhile.
    setProgress(({ status, candidate }) => ({ status, candidate }));
    try {
      await eth.removeToken(address);
      if (!isCurrent()) return;
      // The token's transfers are now those of an unknown one.
      void refreshHistory().catch(() => {});
      // The button that was pressed has gone.
      $("addTokenAddress").focus();
    } catch (error) {
      const problem = messageOf(error) || "Could not remove that token.";
      setProgress((progress) => ({ ...progress, problem }));
    } finally {
      setChanging(false);
    }
  }

  const hidden = state.tokens.filter((token) => token.hidden);
  const actions = (
    <>
      <button id="btnAddTokenCancel" class="button">
        Cancel
      </button>
      <button
        id="btnAddTokenConfirm"
        class="button primary"
        type="button"
        disabled={!candidate || isListed || isChanging}
        onClick={() => void add(candidate!.address)}
      >
        Add token
      </button>
    </>
  );
  const error = isListed ? `${candidate!.symbol} is already in your token list.` : problem;
  return (
    <Dialog
      id={DIALOG_ID}
      title="Add token"
      text="Paste an ERC-20 contract address. The token's name, symbol, and decimals are read from the contract on-chain — double-check the address against an official source before adding."
      actions={actions}
    >
      <div class="field">
        <TextField
          id="addTokenAddress"
          label="Contract address"
          class="mono"
          placeholder="0x… token contract address"
          autocorrect="off"
          readOnly={isChanging}
          onInput={({ currentTarget }) => look(currentTarget.value)}
        />
        <p id="addTokenStatus" class="hint" role="status" hidden={Boolean(error)}>
          {status}
        </p>
        <p id="addTokenError" class="error" role="alert" hidden={!error}>
          {error}
        </p>
      </div>
      {candidate && <Preview token={candidate} />}
      <UnlistedHoldings isDisabled={isChanging} onChoose={choose} />
      {hidden.length > 0 && (
        <HiddenTokens
          tokens={hidden}
          isDisabled={isChanging}
          onChoose={({ address }) => void add(address)}
          onRemove={(token) => void remove(token)}
        />
      )}
    </Dialog>
  );
}

interface HiddenTokensProps {
  tokens: readonly TokenBalance[];
  isDisabled: boolean;
  onChoose: (token: TokenBalance) => void;
  onRemove: (token: TokenBalance) => void;
}

function HiddenTokens({ tokens, isDisabled, onChoose, onRemove }: HiddenTokensProps) {
  return (
    <section id="hiddenTokens" class="tokenChoice">
      <h3 id="hiddenTokensTitle">Hidden tokens</h3>
      <p class="hint">Click a token to show it again.</p>
      <div class="card" role="group" aria-labelledby="hiddenTokensTitle">
        {sortByValue(tokens).map((token) => (
          <div key={token.address} class="hiddenToken">
            <button class="row" type="button" disabled={isDisabled} onClick={() => onChoose(token)}>
              <TokenIcon token={token} />
              <span class="rowText">
                <span class="rowTitle">{tokenName(token)}</span>
                <span class="rowExplanation">{token.name}</span>
              </span>
              <HiddenBalance token={token} />
            </button>
            {token.custom && (
              <button
                class="rowAction"
                type="button"
                aria-label={`Remove ${tokenName(token)} from the list`}
                title="Your balance is unaffected, and you can add the token again later"
                disabled={isDisabled}
                onClick={() => onRemove(token)}
              >
                Remove
              </button>
            )}
          </div>
        ))}
      </div>
    </section>
  );
}

function HiddenBalance({ token }: { token: TokenBalance }) {
  const amount = readBalance(token);
  if (amount === null) return <span class="muted">Balance unknown</span>;
  const { text, exact } = formatTokenHolding(amount, token.decimals);
  return (
    <span class={amount ? "figures" : "figures muted"} title={exact}>
      {text}
    </span>
  );
}

function Preview({ token }: { token: TokenMetadata }) {
  const { address, symbol, name, decimals } = token;
  const imitation = describeImitation(token);
  return (
    <div id="addTokenPreview">
      <TokenIcon key={address} token={token} />
      <span class="rowText">
        <span class="rowTitle">{tokenName(token)}</span>
        <span class="rowExplanation">
          {name && !namesWebsite(name) ? name : symbol} · {decimals} decimals
        </span>
      </span>
      <span class="mono">{address}</span>
      {imitation && (
        <p class="notice" role="alert">
          {imitation}
        </p>
      )}
    </div>
  );
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : "";
}
