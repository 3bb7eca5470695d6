/*
 * Renders the network selector with one large mark and one option for each entry of CHAINS. The
 * `data-chain` attribute ties a mark and an option to their network, and a script reads it back to
 * open the chosen one. What depends on the user's state starts hidden: the Back button and both
 * tags of an option are revealed once the configuration has been looked at.
 */
import { ArrowLeft, ChevronRight } from "lucide-static";
import { CHAINS, NETWORKS } from "../../contract/networks.js";
import { assetUrl } from "../lib/page/asset-url.js";
import { Icon } from "../lib/ui/icon.js";
import { StartPage } from "../lib/ui/start-page.js";

/**
 * The ids `networkBack` and `networks` and the classes `chainMark`, `currentTag` and `missingTag`
 * are looked up by the page's script, so renaming one here breaks it there.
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
          {CHAINS.map((chain) => (
            <div class="chainMark glow" data-chain={chain}>
              <img class="mark" src={assetUrl(NETWORKS[chain].logo)} alt="" />
            </div>
          ))}
        </div>
        <p class="brandLine">Zuderud Eviduv</p>
        <h1>Select Network</h1>
        <p>Choose your network</p>
      </header>
      <ul id="networks" aria-label="Supported networks">
        {CHAINS.map((chain) => (
          <li>
            <button class="card row" type="button" data-chain={chain}>
              <img class="coin" src={assetUrl(NETWORKS[chain].coinMark)} alt="" />
              <span class="rowText">
                <span class="networkName">{NETWORKS[chain].name}</span>
                <span class="networkDescription">{NETWORKS[chain].description}</span>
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
