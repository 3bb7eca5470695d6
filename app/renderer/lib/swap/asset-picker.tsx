// The dialog in which the user chooses an asset of a swap.
import { X } from "lucide-static";
import type { TargetedInputEvent } from "preact";
import type { Chain } from "../../../contract/networks.js";
import { Dialog } from "../ui/dialog.js";
import { IconButton } from "../ui/icon-button.js";
import { renderDialog } from "../ui/show-dialog.js";
import { assetKey, networkName, PICKER_CHIPS, type PickerChip } from "./asset-catalogue.js";
import { CoinMark } from "./coin-mark.js";
import { loadBridgePayoutAssets } from "./providers.js";
import { isNative, isWrappedOnly, type SwapAsset } from "./swap-assets.js";

interface AssetPickerOptions {
  title: string;
  /** Shown above the general list, each in the colour of its network. */
  pinned: readonly Required<AssetSection>[];
  /** Called for every render, because the catalogue grows while the page is open. */
  items: () => readonly SwapAsset[];
  /** Called once the dialog is closed. */
  onSelect: (asset: SwapAsset) => void;
}

interface AssetSection {
  label: string;
  items: readonly SwapAsset[];
  /** Without it, the colour is the page's own. */
  accent?: Chain;
}

/** Applies to one opening of the dialog. Keys are in the format of `assetKey`. */
export interface PickerConstraints {
  /** The current choice. */
  selectedKey?: string;
  /** Not shown at all. */
  excludeKeys?: ReadonlySet<string>;
  /** Shown, but not selectable. The same goes for assets that the next two options rule out. */
  disabledKeys?: ReadonlySet<string>;
  /** Allows only assets of the Zano network, and leaves out the general list. */
  nativeOnly?: boolean;
  /** Rules out assets that can only be swapped on the Zano network. */
  hideWrapped?: boolean;
  /** Tells the user why these assets can't be chosen. */
  disabledReason?: string;
}

const SEARCH_PAUSE_MS = 60;
/**
 * How many rows of the general list are drawn at first. More follow as the user scrolls: drawing hundreds would
 * take longer than a keystroke.
 */
const ROWS_AT_ONCE = 50;
/** How far before the end of the list more rows are drawn. */
const SCROLL_RESERVE_PX = 600;

let pickers = 0;

/** The dialog is created at once, and reused for every opening. */
export function createAssetPicker({ title, pinned, items, onSelect }: AssetPickerOptions) {
  const id = `assetPicker_${++pickers}`;
  let constraints: PickerConstraints = {};
  let chip = PICKER_CHIPS[0]!;
  let search = "";
  let timer: ReturnType<typeof setTimeout> | undefined;
  let rowLimit = ROWS_AT_ONCE;

  const element = draw();
  element.closedBy = "any";

  function open(wanted: PickerConstraints = {}): void {
    constraints = wanted;
    chip = PICKER_CHIPS[0]!;
    search = "";
    drawMatches();
    if (!element.open) element.showModal();
    element.querySelector("input")!.focus();
    // The user may have been faster than the bridge.
    void loadBridgePayoutAssets().then(draw);
  }

  /** Scrolls to the top, where the best matches are. */
  function drawMatches(): void {
    clearTimeout(timer);
    rowLimit = ROWS_AT_ONCE;
    draw();
    element.querySelector(".pickerList")!.scrollTop = 0;
  }

  function draw(): HTMLDialogElement {
    const { excludeKeys, nativeOnly } = constraints;
    const query = search.trim().toLowerCase();
    const isShown = (asset: SwapAsset) =>
      !excludeKeys?.has(assetKey(asset)) && matchesSearch(asset, query) && chip.matches(asset);
    const rank = (asset: SwapAsset) => rankMatch(asset, query);
    const listMatches = (assets: readonly SwapAsset[]) =>
      assets.filter(isShown).toSorted((a, b) => rank(a) - rank(b));
    const general = nativeOnly ? [] : listMatches(items());
    const sections: AssetSection[] = [
      ...pinned.map((section) => ({ ...section, items: listMatches(section.items) })),
      { label: "All assets", items: general.slice(0, rowLimit) },
    ]
      .filter((section) => section.items.length)
      .toSorted((a, b) => rank(a.items[0]!) - rank(b.items[0]!));
    const drawMore = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) => {
      const isNearEnd = scrollHeight - scrollTop - clientHeight < SCROLL_RESERVE_PX;
      if (!isNearEnd || rowLimit >= general.length) return;
      rowLimit += ROWS_AT_ONCE;
      draw();
    };

    return renderDialog(
      <Dialog id={id} title={title}>
        <IconButton icon={X} label="Close" onClick={close} />
        <div class="input">
          <input
            type="search"
            placeholder="Search coin or network…"
            aria-label="Search assets"
            autocomplete="off"
            autocapitalize="off"
            spellcheck={false}
            value={search}
            onInput={onSearch}
            onKeyDown={onSearchKey}
          />
        </div>
        <Chips chosen={chip} onChoose={chooseChip} />
        <div class="pickerList" onScroll={({ currentTarget }) => drawMore(currentTarget)}>
          {sections.map((section) => (
            <AssetRows
              key={section.label}
              {...section}
              constraints={constraints}
              onChoose={choose}
            />
          ))}
          {!sections.length && <p class="hint emptyState">No assets match.</p>}
        </div>
      </Dialog>,
      id,
    );
  }

  function chooseChip(chosen: PickerChip): void {
    chip = chosen;
    drawMatches();
  }

  function onSearch({ currentTarget }: TargetedInputEvent<HTMLInputElement>): void {
    search = currentTarget.value;
    clearTimeout(timer);
    timer = setTimeout(drawMatches, SEARCH_PAUSE_MS);
  }

  function onSearchKey(event: KeyboardEvent): void {
    if (event.isComposing || !["Enter", "Escape"].includes(event.key)) return;
    event.preventDefault();
    // By default, the browser would only clear the field.
    if (event.key === "Escape") return close();
    // The last keystrokes may not have been searched for yet.
    drawMatches();
    element.querySelector<HTMLElement>(".pickerRow:enabled")?.click();
  }

  function choose(asset: SwapAsset): void {
    close();
    onSelect(asset);
  }

  function close(): void {
    element.close();
  }

  return { open, close, element };
}

function Chips({ chosen, onChoose }: { chosen: PickerChip; onChoose: (chip: PickerChip) => void }) {
  return (
    <div class="assetTags" role="group" aria-label="Filter">
      {PICKER_CHIPS.map((chip) => (
        <button
          key={chip.id}
          class="chip"
          type="button"
          aria-pressed={chip === chosen}
          onClick={() => onChoose(chip)}
        >
          {chip.label}
        </button>
      ))}
    </div>
  );
}

interface AssetRowsProps extends AssetSection {
  constraints: PickerConstraints;
  onChoose: (asset: SwapAsset) => void;
}

function AssetRows({ label, items, accent, constraints, onChoose }: AssetRowsProps) {
  const { selectedKey, disabledReason = "Not available for this pair" } = constraints;
  return (
    <section data-chain={accent} aria-label={label}>
      <h3>{label}</h3>
      {items.map((asset) => {
        const { icon, ticker, name, networkLabel } = asset;
        const key = assetKey(asset);
        const isDisabled = !isPickable(asset, constraints);
        return (
          <button
            key={key}
            class="pickerRow"
            type="button"
            aria-current={key === selectedKey}
            disabled={isDisabled}
            title={isDisabled ? disabledReason : undefined}
            onClick={() => onChoose(asset)}
          >
            <CoinMark ticker={ticker} icon={icon} />
            <span class="rowText rowTitle">
              <b>{ticker}</b> <span class="muted">{name}</span>
            </span>
            <span class="chip accent">{networkLabel}</span>
          </button>
        );
      })}
    </section>
  );
}

function matchesSearch(asset: SwapAsset, query: string): boolean {
  const { ticker, coin, name, network, networkLabel } = asset;
  const texts = [ticker, coin, name, network, networkLabel, networkName(network)];
  return isIn(texts, query) || haveWords(texts, query);
}

/** Whether every word of the query begins one of the texts' words: "usdt eth" doesn't mean each "Tether". */
function haveWords(texts: readonly string[], query: string): boolean {
  const words = splitWords(texts.join(" "));
  return splitWords(query).every((typed) => words.some((word) => word.startsWith(typed)));
}

/** Without brackets, because the form itself writes "USDT (ERC20)". */
const splitWords = (text: string) => text.toLowerCase().split(/[\s()]+/);

/** What was typed in full comes first. A coin comes before the tokens on its network. */
function rankMatch(asset: SwapAsset, query: string): number {
  if ([asset.ticker, asset.name].some((text) => text.toLowerCase() === query)) return 0;
  return isNamed(asset, query) ? 1 : 2;
}

const isNamed = ({ ticker, coin, name }: SwapAsset, query: string) =>
  isIn([ticker, coin, name], query);

const isIn = (texts: readonly string[], query: string) =>
  texts.some((text) => text.toLowerCase().includes(query));

function isPickable(asset: SwapAsset, constraints: PickerConstraints): boolean {
  const { disabledKeys, nativeOnly, hideWrapped } = constraints;
  if (disabledKeys?.has(assetKey(asset)) || (nativeOnly && !isNative(asset))) return false;
  return !(hideWrapped && isWrappedOnly(asset));
}
