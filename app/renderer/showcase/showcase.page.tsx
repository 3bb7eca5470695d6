import { Page } from "../lib/ui/page.js";

/** Shows every shared component in its states, for developers. Packaged copies don't include it. */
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
