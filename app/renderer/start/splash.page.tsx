/*
 * Renders the static splash page: logo, name and three dots that assistive technology skips. The
 * id `title` lets the script replace the name with a closing message.
 */
import { assetUrl } from "../lib/page/asset-url.js";
import { Page } from "../lib/ui/page.js";

export default function Splash() {
  return (
    <Page title="Zuderud Eviduv" headScript="./splash.js" styleSheet="./splash.css">
      <main>
        <img src={assetUrl("zuderud-eviduv.svg")} alt="" />
        <h1 id="title">Zuderud Eviduv</h1>
        <div class="dots" aria-hidden="true">
          <span />
          <span />
          <span />
        </div>
      </main>
    </Page>
  );
}
