/*
 * Creates a wallet group and, if networks are ticked, hands its name and master password to the
 * wizard that creates wallets for them. The form runs check before create. If a wallet is open and
 * networks are ticked, the first click only asks for consent to lock it, and the second one locks
 * it and goes on. Both functions read the ticked networks from the submitted values, not from
 * state.
 */
import { useState } from "preact/hooks";
import { type Chain, CHAINS, NETWORKS } from "../../../../contract/networks.js";
import { findBlankProblem } from "../../../../contract/typed-password.js";
import { findZanoPasswordProblem } from "../../../../contract/zano-password.js";
import { NetworkMark } from "../../page/network-mark.js";
import { SecretField, TextField } from "../../ui/fields.js";
import { notifyGroupsChanged } from "../group-status.js";
import { groupsUiHost } from "../groups-host.js";
import { reasonText } from "../refusal-text.js";
import { type FormMessage, type FormValues, GroupForm } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";

interface CreateViewProps extends GroupsViewActions {
  defaultChains?: readonly Chain[];
}

/**
 * An unticked checkbox is absent from the form data, so the test is for the key, not its value.
 * The result follows the order of CHAINS, not that of the ticks.
 */
const tickedChains = (values: FormValues) => CHAINS.filter((chain) => chain in values);

export function CreateView({ defaultChains = [], show }: CreateViewProps) {
  /** The user has agreed that the open wallet will be locked. */
  const [isLockAgreed, setLockAgreed] = useState(false);

  function check(values: FormValues): FormMessage | undefined {
    const { name, password, confirmation } = values;
    if (!name!.trim()) return { text: "Enter a group name.", field: "name" };
    if (!password) return { text: "Enter a master password.", field: "password" };
    // The Zano rule goes first and gives an empty string when that network isn't ticked, so
    // findBlankProblem then decides.
    const problem = findZanoProblem(values) || findBlankProblem("The password", password);
    if (problem) return { text: problem, field: "password" };
    if (confirmation !== password) {
      return { text: "Passwords do not match.", field: "confirmation" };
    }
    // Passing here needs either no lock or an earlier consent. Otherwise the consent is stored and
    // the question returned, which keeps this click from sending anything.
    if (isLockAgreed || !hasToLock(values)) return undefined;
    setLockAgreed(true);
    return {
      text: "This locks the wallet that's currently open. Click again to continue.",
      isQuestion: true,
    };
  }

  async function create(values: FormValues): Promise<FormMessage | void> {
    // Locking a wallet also locks every group, so the new one is created afterwards.
    if (hasToLock(values) && !(await lockWallet())) {
      return { text: "Couldn't lock the current wallet. Lock it manually, then try again." };
    }
    // The consent is used up, so a later attempt that has to lock a wallet asks again.
    setLockAgreed(false);
    // Spaces around the name are dropped, so " Personal " becomes "Personal", but the password is
    // sent exactly as typed.
    const group = { name: values.name!.trim(), password: values.password! };
    const answer = await zano.groupsCreate(group).catch(() => null);
    // Called after a failure too, since a rejected call doesn't tell whether the group was
    // created.
    notifyGroupsChanged();
    if (!answer?.ok) return { text: reasonText(answer, "Couldn't create the group.") };
    const chains = tickedChains(values);
    await show(
      chains.length
        ? { view: "wizard", groupName: group.name, masterPassword: group.password, chains }
        : { view: "manage", isNew: true },
    );
  }

  return (
    <GroupForm
      title="New Wallet Group"
      text="One master password unlocks every wallet in the group. Wallet files aren't moved or changed."
      back="Back"
      onBack={() => show({ view: "list" })}
      action={isLockAgreed ? "Lock & Create Group" : "Create Group"}
      pendingAction="Creating…"
      checkTyped={findZanoProblem}
      check={check}
      send={create}
    >
      <TextField
        id="newGroupName"
        name="name"
        label="Group name"
        maxLength={100}
        placeholder="e.g. Personal"
        autofocus
      />
      <div class="fieldPairs">
        <SecretField id="newGroupPassword" name="password" label="Master password" />
        <SecretField id="newGroupConfirmation" name="confirmation" label="Confirm password" />
      </div>
      <div class="field" role="group" aria-labelledby="newGroupChains">
        <span id="newGroupChains" class="label">
          Also create new wallets now (optional)
        </span>
        <div class="fieldPairs" onChange={() => setLockAgreed(false)}>
          {CHAINS.map((chain) => (
            <label key={chain} class="checkLine">
              <input type="checkbox" name={chain} defaultChecked={defaultChains.includes(chain)} />
              <NetworkMark chain={chain} />
              {NETWORKS[chain].name}
            </label>
          ))}
        </div>
        <p class="hint">Recovery phrases stay available in each wallet's Settings.</p>
      </div>
    </GroupForm>
  );
}

/** The new Zano wallet gets the master password, so creating it would fail at every retry. */
function findZanoProblem(values: FormValues): string {
  if (!("zano" in values)) return "";
  return findZanoPasswordProblem("The password of a new Zano wallet", values.password!);
}

/** New wallets can't be created while one is open. */
function hasToLock(values: FormValues): boolean {
  return tickedChains(values).length > 0 && groupsUiHost().hasActiveSession();
}

/**
 * Judges the result by the session, not by whether the call threw: an error with no session left
 * still counts as locked.
 */
async function lockWallet(): Promise<boolean> {
  try {
    await groupsUiHost().lockWallet();
  } catch (error) {
    console.warn("[groups] the page's wallet was not locked:", error);
  }
  return !groupsUiHost().hasActiveSession();
}
