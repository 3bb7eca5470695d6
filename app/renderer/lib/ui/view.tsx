import type { ComponentChildren } from "preact";

interface ViewProps {
  /** The view's key. The id of its element is this key followed by "View". */
  name: string;
  title: string;
  /** Buttons at the end of the heading's line. */
  actions?: ComponentChildren;
  children: ComponentChildren;
}

/** One screen of a wallet page. Hidden until the page shows it. */
export function View({ name, title, actions, children }: ViewProps) {
  return (
    <section id={`${name}View`} class="view hidden">
      <header class="viewHeader">
        <h1>{title}</h1>
        {actions}
      </header>
      {children}
    </section>
  );
}

interface FormViewProps {
  name: string;
  title: string;
  text?: string;
  /** The buttons, the `primary` one last. */
  actions: ComponentChildren;
  /** The id of the progress messages below the buttons. */
  logId: string;
  children: ComponentChildren;
}

/** A screen without an open wallet: one card with a form, such as for creating or restoring a wallet. */
export function FormView({ name, title, text, actions, logId, children }: FormViewProps) {
  return (
    <section id={`${name}View`} class="view formView hidden">
      <div class="card cardBody">
        <header>
          <h1>{title}</h1>
          {text && <p class="muted">{text}</p>}
        </header>
        {children}
        <div class="dialogButtons">{actions}</div>
        <div id={logId} class="messageLine" role="status" />
      </div>
    </section>
  );
}
