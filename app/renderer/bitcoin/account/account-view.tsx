import { View } from "../../lib/ui/view.js";

export function AccountView() {
  return (
    <View name="account" title="Account">
      {null}
    </View>
  );
}
