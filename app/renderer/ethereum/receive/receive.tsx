import { View } from "../../lib/ui/view.js";

export function ReceiveView() {
  return (
    <View name="receive" title="Receive">
      {null}
    </View>
  );
}
