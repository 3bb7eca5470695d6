import { Page } from "./lib/markup/page.js";

/** Every shared component in its states, for whoever works on them. Packaged copies don't have it. */
export default function Showcase() {
  return (
    <Page
      title="Showcase"
      headScript="./theme-bootstrap.js"
      styleSheet="./showcase.css"
      script="./showcase.js"
    >
      {null}
    </Page>
  );
}
