import { Page } from "../lib/ui/page.js";

/** Every shared component in its states, for whoever works on them. Packaged copies don't have it. */
export default function Showcase() {
  return (
    <Page
      title="Showcase"
      headScript="../lib/page/theme-bootstrap.js"
      styleSheet="./showcase.css"
      script="./showcase.js"
    >
      {null}
    </Page>
  );
}
