import type { ComponentChildren } from "preact";
import { Page } from "./page.js";

interface StartPageProps {
  /** The name of the page's files, without the ending. */
  name: string;
  title: string;
  children: ComponentChildren;
}

/** The frame of the two pages of the main window that belong to no chain. */
export function StartPage({ name, title, children }: StartPageProps) {
  return (
    <Page
      title={title}
      headScript="./start-page-head.js"
      styleSheet={`./${name}.css`}
      script={`./${name}.js`}
    >
      <main>{children}</main>
      <p id="startFault" class="notice" role="alert" hidden />
    </Page>
  );
}
