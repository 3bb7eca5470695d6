import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { $ } from "../../ui/dom.js";
import { GROUPS_DIALOG_ID } from "./groups-view.js";

/** Sends a view's requests, one at a time. While it `isBusy`, the view's controls must be disabled. */
export function useRequest() {
  const [isBusy, setBusy] = useState(false);
  const focused = useRef<HTMLElement | null>(null);
  // A disabled element loses the focus, and may be gone once the request has finished.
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
