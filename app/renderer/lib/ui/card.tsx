import type { ComponentChildren } from "preact";

interface CardProps {
  id?: string;
  title: ComponentChildren;
  /** Buttons and fields at the end of the title's line. */
  actions?: ComponentChildren;
  /** The content reaches the card's edges, as rows do. */
  isFlush?: boolean;
  /** Starts hidden. */
  hidden?: boolean;
  children?: ComponentChildren;
}

export function Card({ id, title, actions, isFlush, hidden, children }: CardProps) {
  return (
    <section id={id} class="card" hidden={hidden}>
      <header class="cardHeader">
        <h2>{title}</h2>
        {actions}
      </header>
      {isFlush ? children : <div class="cardBody">{children}</div>}
    </section>
  );
}
