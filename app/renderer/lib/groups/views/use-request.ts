import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { $ } from "../../ui/dom.js";
import { GROUPS_DIALOG_ID } from "./groups-view.js";

/** For a view that waits for one answer at a time. While it `isBusy`, none of its controls may be used. */
export function useRequest() {
  const [isBusy, setBusy] = useState(false);
  const focused = useRef<HTMLElement | null>(null);
  // What is disabled loses the focus, and may be gone afterwards.
  useLayoutEffect(() => {
    if (isBusy || !focused.current) return;
    const target = focused.current.isConnected ? focused.current : $(GROUPS_DIALOG_ID);
    target.focus();
  }, [isBusy]);

  async function request(send: () => Promise<unknown>): Promise<void> {
    focused.current = document.activeElement as HTMLElement | null;
    setBusy(true);
    try {
      await send();
    } finally {
      setBusy(false);
    }
  }
  return { isBusy, request };
}
