/*
 * Renders the welcome page as static markup from two lists: the features become rows of a card,
 * and the coin images become a strip. The strip is repeated and decorative, so assistive
 * technology skips it and reads one sentence about the assets instead. The button does nothing by
 * itself: a script finds it by its id and leads on from there.
 */
import { EyeOff, KeyRound, Zap } from "lucide-static";
import { assetUrl } from "../lib/page/asset-url.js";
import { Icon } from "../lib/ui/icon.js";
import { StartPage } from "../lib/ui/start-page.js";

const FEATURES = [
  { icon: KeyRound, title: "Self-custodial", line: "Your keys never leave this device." },
  {
    icon: EyeOff,
    title: "Privacy when it matters",
    line: "Zano and Monero keep balances and payments confidential.",
  },
  {
    icon: Zap,
    title: "No blockchain download",
    line: "Light wallets that connect to remote nodes in seconds.",
  },
];

/**
 * The hidden sentence below names the same assets in the same order, and it is written by hand. A
 * coin added here has to be added there too.
 */
const COINS = ["qusd.svg", "zano-logo.svg", "xmr.png", "btc.svg", "eth.svg", "zec.svg", "ltc.svg"];
/**
 * The strip moves by half its width and restarts: both halves are identical and wider than the window.
 */
const COIN_SETS = 4;

/**
 * Four sets of seven coins make 28 images, so each half of the strip holds two whole sets.
 * COIN_SETS has to stay even, or the halves would differ.
 */
export default function GetStarted() {
  return (
    <StartPage name="get-started" title="Get Started - Zuderud Eviduv">
      <header class="intro glow">
        <img class="mark" src={assetUrl("zuderud-eviduv.svg")} alt="" />
        <h1>Welcome to Zuderud Eviduv</h1>
        <p>One wallet for all your private money.</p>
      </header>
      <div class="features card" role="group" aria-label="What makes Zuderud Eviduv different">
        {FEATURES.map(({ icon, title, line }) => (
          <div class="row">
            <span class="disc">
              <Icon of={icon} />
            </span>
            <div class="rowText">
              <h2>{title}</h2>
              <p>{line}</p>
            </div>
          </div>
        ))}
      </div>
      <div class="coins" role="group" aria-label="Supported assets">
        <p class="srOnly">
          Supported assets include qUSD, Zano, Monero, Bitcoin, Ethereum, Zcash and Litecoin.
        </p>
        <div class="coinTrack" aria-hidden="true">
          {Array.from({ length: COIN_SETS }, () =>
            COINS.map((coin) => <img class="coin" src={assetUrl(coin)} alt="" />),
          )}
        </div>
      </div>
      <button id="getStartedContinue" class="button primary" type="button" autofocus>
        Get Started
      </button>
    </StartPage>
  );
}
