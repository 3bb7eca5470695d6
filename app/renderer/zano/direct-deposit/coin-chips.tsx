import { assetUrl } from "../../lib/page/asset-url.js";

export interface CoinChip<Key> {
  key: Key;
  ticker: string;
  /** A tooltip that says more than the ticker. */
  title: string;
  /** A file in the pages' shared `assets` folder. */
  logo: string;
}

interface CoinChipsProps<Key> {
  chips: CoinChip<Key>[];
  chosen: Key;
  onChoose: (key: Key) => void;
}

/** One chip is pressed at a time. Their group needs the class `assetTags`. */
export function CoinChips<Key extends string>({ chips, chosen, onChoose }: CoinChipsProps<Key>) {
  return (
    <>
      {chips.map(({ key, ticker, title, logo }) => (
        <button
          key={key}
          class="chip"
          type="button"
          title={title}
          aria-pressed={key === chosen}
          onClick={() => onChoose(key)}
        >
          <img src={assetUrl(logo)} alt="" />
          {ticker}
        </button>
      ))}
    </>
  );
}
