import type { SwapFormActions, SwapFormFigures } from "./figures.js";

export interface FormCardProps {
  figures: SwapFormFigures;
  actions: SwapFormActions;
}

/** The two halves of the card while a swap is being put together. */
export function FormCard({ figures, actions }: FormCardProps) {
  void [figures, actions];
  return null;
}
