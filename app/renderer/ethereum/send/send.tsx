import { View } from "../../lib/ui/view.js";

export function SendView() {
  return (
    <View name="send" title="Send">
      {null}
    </View>
  );
}

export function SendDialogs() {
  return null;
}
