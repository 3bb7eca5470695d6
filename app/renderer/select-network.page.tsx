/*
 * Marks up the start page on which a network is chosen. It maps NETWORKS twice, once for the row
 * of logos and once for the list of buttons, so both keep the same order and an entry added there
 * appears in both. No handlers are attached here: the back button and each row's two tags start
 * out hidden, and data-chain tells the rows apart.
 */
import { ArrowLeft, ChevronRight } from "lucide-static";
import { BRAND } from "./lib/branding.js";
import { Icon } from "./lib/markup/icon.js";
import { StartPage } from "./lib/markup/start-page.js";
import { NETWORKS } from "./lib/networks.js";

/**
 * Given a string, replace changes only the first match, so a logo at "../assets/x.svg" is loaded
 * from "./assets/x.svg". The images have an empty alt, which makes screen readers skip them.
 */
export default function SelectNetwork() {
  return (
    <StartPage name="select-network" title="Select Network - Zuderud Eviduv">
      <button id="networkBack" class="button outline" type="button" hidden>
        <Icon of={ArrowLeft} />
        Back
      </button>
      <header class="intro">
        <div class="marks">
          {NETWORKS.map(({ chain }) => (
            <div class="chainMark glow" data-chain={chain}>
              {/* The chains' own pages lie one folder deeper than this one. */}
              <img class="mark" src={BRAND[chain].logoUrl.replace("../", "./")} alt="" />
            </div>
          ))}
        </div>
        <p class="brandLine">Zuderud Eviduv</p>
        <h1>Select Network</h1>
        <p>Choose your network</p>
      </header>
      <ul id="networks" aria-label="Supported networks">
        {NETWORKS.map(({ chain, name, icon, description }) => (
          <li>
            <button class="card row" type="button" data-chain={chain}>
              <img class="coin" src={`./assets/${icon}`} alt="" />
              <span class="rowText">
                <span class="networkName">{name}</span>
                <span class="networkDescription">{description}</span>
              </span>
              <span class="currentTag chip accent" hidden>
                Current
              </span>
              <span class="missingTag chip" hidden>
                Not available yet
              </span>
              <Icon of={ChevronRight} />
            </button>
          </li>
        ))}
      </ul>
    </StartPage>
  );
}
