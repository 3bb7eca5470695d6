import { View } from "../ui/view.js";

/** Filled by the page's script. */
export function SwapView() {
  return (
    <View name="swap" title="Swap">
      <section id="externalSwapCard" class="card swapCard" />
      <section id="swapHistorySection" class="card" />
    </View>
  );
}
