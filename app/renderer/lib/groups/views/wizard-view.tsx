/*
 * Mounts an empty element and lets `runGroupWizard` fill it, passing on the group's name, its
 * master password and the chains. The wizard reports back through callbacks, which allow the
 * dialog to close or move on to a wallet or the group.
 */
import { useLayoutEffect, useRef } from "preact/hooks";
import type { Chain } from "../../../../contract/networks.js";
import { runGroupWizard } from "../group-wizard.js";
import type { GroupsViewActions } from "./groups-view.js";

interface WizardViewProps extends GroupsViewActions {
  groupName: string;
  masterPassword: string;
  chains: readonly Chain[];
}

/** Hands the dialog over to the wizard, and keeps it open until the wizard is done. */
export function WizardView(props: WizardViewProps) {
  const { groupName, masterPassword, chains, openEntryWallet, show } = props;
  const container = useRef<HTMLDivElement>(null);

  // Runs once per mount because of the empty dependency list, so the wizard keeps the props of the
  // first render.
  useLayoutEffect(() => {
    const dialog = container.current!.closest("dialog")!;
    const letClose = () => void (dialog.closedBy = "any");
    // "none" stops Escape and clicks outside from closing the dialog; "any" permits both again.
    dialog.closedBy = "none";
    const { cleanup } = runGroupWizard({
      container: container.current!,
      groupName,
      masterPassword,
      chains,
      onFinished: letClose,
      openEntryWallet: () => void openEntryWallet(),
      showManage: () => void show({ view: "manage" }),
    });
    return () => {
      // The dialog element may outlive this view, so it mustn't stay locked if the view goes
      // before `onFinished` was called.
      letClose();
      cleanup().catch((error) => console.warn("[groups] the wizard did not end well:", error));
    };
  }, []);

  return <div ref={container} class="groupWizard" />;
}
