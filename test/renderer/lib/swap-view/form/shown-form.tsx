// The swap form in a tests' page. It keeps what is typed, as the real one does.
import { render } from "preact";
import type {
  SwapFormActions,
  SwapFormFigures,
} from "../../../../../app/renderer/lib/swap-view/form/figures.js";
import { keepCardFocus } from "../../../../../app/renderer/lib/swap-view/card-focus.js";
import { FormCard } from "../../../../../app/renderer/lib/swap-view/form/form-card.js";
import { SWAP_FIGURES } from "../../../../../app/renderer/showcase/swap-samples.js";

export { SWAP_FIGURES };

/** The actions that the controls have called. */
export const calls: unknown[][] = [];

const card = document.querySelector<HTMLElement>("#form")!;
const drawCard = keepCardFocus(card);
let figures = SWAP_FIGURES;

const reactions: Partial<SwapFormActions> = {
  typeAmount(_, text) {
    const amount = text.replace(",", ".").replace(/[^\d.]/g, "");
    draw({ from: { ...figures.from, amount } });
  },
  openRefund: () => draw({ refund: { address: "", error: "", isOpen: true, isRequired: false } }),
  closeRefund: () => draw({ refund: { address: "", error: "", isOpen: false, isRequired: false } }),
};

const actions = new Proxy({} as SwapFormActions, {
  get:
    (_, name: keyof SwapFormActions) =>
    (...values: unknown[]) => {
      calls.push([name, ...values]);
      const react = reactions[name] as ((...values: unknown[]) => void) | undefined;
      react?.(...values);
    },
});

export function draw(change: Partial<SwapFormFigures>): void {
  figures = { ...figures, ...change };
  drawCard(() => render(<FormCard figures={figures} actions={actions} />, card));
}
