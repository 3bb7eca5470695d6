import { assetUrl, pageFileUrl } from "../lib/page/asset-url.js";
import { Page } from "../lib/ui/page.js";

/** The small window that shows while the application takes a moment to close. */
export default function ClosingPanel() {
  return (
    <Page
      title="Zuderud Eviduv"
      headScript={pageFileUrl("lib/page/theme-bootstrap.js")}
      styleSheet="./closing-panel.css"
    >
      <main>
        <img src={assetUrl("zuderud-eviduv.svg")} alt="" />
        <h1>Closing wallet…</h1>
        <div class="dots" aria-hidden="true">
          <span />
          <span />
          <span />
        </div>
      </main>
    </Page>
  );
}
