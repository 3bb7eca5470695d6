// The form field for the group that a new wallet joins. Forms show it only to users who have groups.
import { CircleMinus, LayoutGrid, Lock, TriangleAlert } from "lucide-static";
import { compareNames } from "../../../contract/compare-names.js";
import { WRONG_PASSWORD_CODE } from "../../../contract/error-marks.js";
import type { GroupListEntry, MemberWallet } from "../../../contract/records/groups.js";
import { $, setText } from "../ui/dom.js";
import { type DropdownOption, showDropdown } from "../ui/dropdown.js";
import { Icon } from "../ui/icon.js";
import { addNewWallet } from "./add-new-wallet.js";
import { FAULTS } from "./group-faults.js";
import {
  getGroupsList,
  GROUPS_CHANGED_EVENT,
  isGroupUnlocked,
  notifyGroupsChanged,
} from "./group-status.js";
import { type JoinedGroup, showJoinNotice } from "./join-notice.js";
import { reasonText } from "./refusal-text.js";

export interface GroupJoinFieldOptions {
  /** The same as for `GroupJoinField`. */
  form: string;
  /** The form's view. The field is reset each time this is shown. */
  view: string;
  onViewShown: (listener: (view: string) => void) => void;
  secretForms: { add: (view: string, field: Element) => void };
}

export interface GroupJoinController {
  /**
   * Unlocks the chosen group and returns it, or null for none. Await this before writing anything. Throws with the
   * message for the user.
   */
  prepare: () => Promise<JoinedGroup | null>;
}

const NONE = "";
const NO_GROUP: DropdownOption = {
  value: NONE,
  label: "None",
  icon: <Icon of={CircleMinus} />,
  title: "Keep this wallet on its own",
};
const ADD_FAILURE = "Couldn't add the wallet to the group.";

export function mountGroupJoinField(options: GroupJoinFieldOptions): GroupJoinController {
  const { form, view } = options;
  const picker = $(`${form}Group`);
  const masterInput = $<HTMLInputElement>(`${form}GroupPassword`);
  let groups: GroupListEntry[] = [];
  /** Null until the user picks; until then, the field follows whichever group is unlocked. */
  let picked: string | null = null;
  let refreshes = 0;

  const findUnlocked = () => groups.find(({ active }) => active);

  function findChosen(): GroupListEntry | undefined {
    const isKnown = picked === NONE || groups.some(({ file }) => file === picked);
    return isKnown ? groups.find(({ file }) => file === picked) : findUnlocked();
  }

  async function refresh(): Promise<void> {
    const own = ++refreshes;
    const found = await getGroupsList();
    if (own !== refreshes) return;
    groups = found.sort(byName);
    show();
  }

  function show(): void {
    const chosen = findChosen();
    const isLocked = chosen?.active === false && !chosen.fault;
    showDropdown(picker, [NO_GROUP, ...groups.map(toOption)], chosen?.file ?? NONE);
    masterInput.closest<HTMLElement>(".field")!.hidden = !isLocked;
    if (!isLocked) masterInput.value = "";
    else masterInput.placeholder = `Master password for “${chosen.name}”`;
    setText($(`${form}GroupHint`), chosen && explain(chosen, findUnlocked()));
    $(`${form}GroupField`).hidden = groups.length === 0;
  }

  function reset(): void {
    picked = null;
    masterInput.value = "";
    void refresh();
  }

  function askForPassword(): void {
    // The form disables the field until its submit has finished.
    setTimeout(() => {
      masterInput.focus();
      masterInput.select();
    });
  }

  async function prepare(): Promise<JoinedGroup | null> {
    const group = findChosen();
    if (!group) return null;
    const { file, name } = group;
    if (group.fault) {
      // The fault may be gone by the next attempt.
      void refresh();
      throw new Error(`“${name}” can't be opened. Choose another group or none.`);
    }
    const password = masterInput.value;
    // The group may have been locked since the form showed it.
    if (await isGroupUnlocked(file)) return group;
    if (!password) {
      picked = file;
      await refresh();
      askForPassword();
      throw new Error(`Enter the master password for “${name}” to add this wallet to it.`);
    }
    const answer = await zano.groupsUnlock({ file, password }).catch(() => null);
    if (!answer?.ok) {
      askForPassword();
      const isWrong = answer?.reason === WRONG_PASSWORD_CODE;
      throw new Error(
        isWrong
          ? `Wrong master password for “${name}”.`
          : reasonText(answer, `Couldn't unlock “${name}”.`),
      );
    }
    masterInput.value = "";
    notifyGroupsChanged();
    return group;
  }

  options.secretForms.add(view, masterInput);
  options.onViewShown((shown) => {
    if (shown === view) reset();
  });
  addEventListener(GROUPS_CHANGED_EVENT, () => void refresh());
  picker.addEventListener("change", () => {
    picked = picker.dataset.value!;
    show();
    // Does nothing while the field is hidden.
    masterInput.focus();
  });
  // Fills the field before the form is first shown.
  void refresh();

  return { prepare };
}

/**
 * Adds the new wallet to the group that `prepare` returned. Never throws: the wallet exists anyway, and the page
 * goes on to it.
 */
export async function joinNewWalletToGroup(
  group: JoinedGroup | null,
  wallet: MemberWallet,
  tell: (progress: string) => void,
): Promise<void> {
  if (!group) return;
  tell(`Adding to wallet group “${group.name}”…`);
  try {
    // Another group may have been unlocked meanwhile, and the wallet must not join that one.
    const refusal = (await isGroupUnlocked(group.file))
      ? await addNewWallet(wallet)
      : ({ ok: false, reason: "no-session" } as const);
    if (refusal) return showJoinNotice(group, reasonText(refusal, ADD_FAILURE));
    notifyGroupsChanged();
  } catch {
    showJoinNotice(group, ADD_FAILURE);
  }
}

/** Puts the unlocked group first. */
function byName(one: GroupListEntry, other: GroupListEntry): number {
  return Number(other.active) - Number(one.active) || compareNames(one.name, other.name);
}

function toOption({ file, name, active, fault }: GroupListEntry): DropdownOption {
  return {
    value: file,
    label: name,
    icon: <Icon of={fault ? TriangleAlert : active ? LayoutGrid : Lock} />,
    tag: active ? "Unlocked" : undefined,
    badge: fault && <span class="chip warning">{FAULTS[fault].tag}</span>,
    title: file,
  };
}

/** What the choice does once the form is submitted. */
function explain({ name, active, fault }: GroupListEntry, unlocked?: GroupListEntry): string {
  if (fault) return FAULTS[fault].text;
  if (active) return `“${name}” is unlocked — this wallet joins it with the password set above.`;
  const text = `Unlocks “${name}” and adds this wallet to it.`;
  return unlocked ? `${text} “${unlocked.name}” will be locked.` : text;
}
