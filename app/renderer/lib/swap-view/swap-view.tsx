import { View } from "../ui/view.js";

/** The page's script fills these sections. */
export function SwapView() {
  return (
    <View name="swap" title="Swap">
      <section id="externalSwapCard" class="card swapCard" />
      <section id="swapHistorySection" class="card" />
    </View>
  );
}
