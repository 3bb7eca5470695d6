/*
 * Holds back an action such as deleting a group until each wallet in it is settled: its password
 * was checked and opens it, or the user chose to go on without. The same form is sent for both
 * steps. While a wallet is unsettled, sending runs checkPassword on the typed password; once all
 * are settled, it runs leave. The results sit in the leaving state, from which the rows and the
 * button are derived.
 */
import { Check } from "lucide-static";
import { useState } from "preact/hooks";
import type {
  GroupMemberView,
  GroupRefusal,
  OwnPasswordCheck,
} from "../../../../contract/records/groups.js";
import { NetworkMark } from "../../page/network-mark.js";
import { walletNameFromPath } from "../../page/wallet-name.js";
import { TextField } from "../../ui/fields.js";
import { Icon } from "../../ui/icon.js";
import { memberKey } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import { RENAMED_ADVICE, STILL_OPENED } from "../wallet-advice.js";
import { type FormMessage, type FormValues, GroupForm } from "./group-form.js";

interface LeaveGroupFormProps {
  title: string;
  text: string;
  wallets: readonly GroupMemberView[];
  onBack: () => unknown;
  action: string;
  /**
   * Called only when every wallet is settled.
   */
  leave: () => Promise<FormMessage | void>;
}

interface LeavingWallet extends GroupMemberView {
  /** The last check of its password. */
  check?: OwnPasswordCheck;
  /** The user has chosen to go on although the password couldn't be checked. */
  isSkipped?: boolean;
}

/**
 * Lets wallets leave their group once the user can open each of them without it. A wallet keeps the password that
 * it was created with, which may not have been typed since.
 */
export function LeaveGroupForm({ wallets, action, leave, ...form }: LeaveGroupFormProps) {
  // The prop only sets the starting state; later changes to it aren't taken over.
  const [leaving, setLeaving] = useState<readonly LeavingWallet[]>(wallets);
  // True at once for an empty list.
  const isReady = leaving.every(isSettled);
  const isOne = wallets.length === 1;

  async function checkPassword({ password }: FormValues): Promise<FormMessage | void> {
    // Stays undefined if no check was refused, whereas null stands for a rejected call.
    let refusal: GroupRefusal | null | undefined;
    const checked = await Promise.all(
      leaving.map(async (wallet) => {
        // A settled wallet isn't checked again, so passwords can be tried one after another for
        // wallets that differ.
        if (isSettled(wallet)) return wallet;
        const { chain, walletFile } = wallet;
        const check = await zano
          .groupsCheckOwnPassword({ chain, walletFile, password: password! })
          .catch(() => null);
        if (check?.ok) return { ...wallet, check };
        refusal = check;
        return wallet;
      }),
    );
    // Stored before any refusal is reported, so that a wallet that was checked keeps its result.
    // If A opens and the call for B fails, only B is left for the next try.
    setLeaving(checked);
    const field = { field: "password", isFieldEmptied: true };
    if (refusal !== undefined) {
      return { text: reasonText(refusal, "Couldn't check the password."), ...field };
    }
    // The password field is gone now, so a message that names it would make the form focus a
    // missing input.
    if (checked.every(isSettled)) return;
    // None is plainly wrong: what remains has opens null or a password from the group that no
    // longer fits, and the rows explain it.
    if (!checked.some(isWrong)) {
      return { text: "The list shows what couldn't be checked.", isQuestion: true, ...field };
    }
    if (isOne) return { text: "That is not this wallet's password.", ...field };
    const text = checked.some(isSettled)
      ? "The wallets without a tick have a different password."
      : "This password opens none of these wallets.";
    return { text, ...field };
  }

  function skip(wallet: LeavingWallet, isSkipped: boolean): void {
    // Finds the wallet by identity, so it must be the object from the current list.
    setLeaving(leaving.map((each) => (each === wallet ? { ...wallet, isSkipped } : each)));
  }

  return (
    <GroupForm
      {...form}
      action={action}
      pendingAction={isReady ? action : "Checking…"}
      isDangerous
      isActionDisabled={!isReady}
      check={({ password }) =>
        isReady || password ? undefined : { text: "Enter a password.", field: "password" }
      }
      send={isReady ? leave : checkPassword}
    >
      {leaving.length > 0 && (
        <ul class="card groupWallets" aria-live="polite">
          {leaving.map((wallet) => (
            <LeavingRow
              key={memberKey(wallet.chain, wallet.walletFile)}
              wallet={wallet}
              onSkip={(isSkipped) => skip(wallet, isSkipped)}
            />
          ))}
        </ul>
      )}
      {!isReady && (
        <TextField
          id="groupOwnPassword"
          name="password"
          type="password"
          label={isOne ? "This wallet's password" : "Password of these wallets"}
          hint="Don't know it? Enter the master password to see it."
          actions={<button class="button compact">Check</button>}
          autofocus
        />
      )}
    </GroupForm>
  );
}

interface LeavingRowProps {
  wallet: LeavingWallet;
  onSkip: (isSkipped: boolean) => void;
}

function LeavingRow({ wallet, onSkip }: LeavingRowProps) {
  const { chain, walletFile, exists, check, isSkipped = false } = wallet;
  // A password that failed to open the wallet isn't shown, but one that couldn't be checked (opens
  // is null) is.
  const ownPassword = check?.opens === false ? undefined : check?.ownPassword;
  const obstacle = findObstacle(wallet);
  return (
    <li data-status={check?.opens ? "done" : undefined}>
      <div class="row" title={walletFile}>
        <NetworkMark chain={chain} isAlone />
        <span class="rowText">
          <span class="rowTitle">{walletNameFromPath(walletFile, chain)}</span>
          {ownPassword !== undefined && (
            <span class="rowExplanation">
              Write down its password: <b class="ownPassword">{ownPassword}</b>
            </span>
          )}
          {check?.opens && check.isMasterPassword && (
            <span class="rowExplanation">
              Its own password is the master password. {STILL_OPENED}
            </span>
          )}
          {!exists && <span class="rowExplanation">{RENAMED_ADVICE}</span>}
          {obstacle && (
            <>
              <span class="rowExplanation">{obstacle}</span>
              <label class="checkLine">
                <input
                  type="checkbox"
                  checked={isSkipped}
                  onChange={({ currentTarget }) => onSkip(currentTarget.checked)}
                />
                Continue anyway
              </label>
            </>
          )}
        </span>
        {check?.opens && (
          <span class="groupWalletStatus">
            {ownPassword === undefined && "Password known"}
            <Icon of={Check} />
          </span>
        )}
      </div>
    </li>
  );
}

/**
 * Needs opens to be exactly true, since null means that the password couldn't be checked.
 */
function isSettled({ check, isSkipped }: LeavingWallet): boolean {
  return check?.opens === true || isSkipped === true;
}

/**
 * A typed password that doesn't fit. With ownPassword in the result, the typed one was the master
 * password, so it is the group's stored one that failed.
 */
function isWrong({ check, isSkipped }: LeavingWallet): boolean {
  return check?.opens === false && !isFromGroup(check) && !isSkipped;
}

/** Whether the check was about the group's password for the wallet, because the master password was typed. */
function isFromGroup({ ownPassword, isMasterPassword }: OwnPasswordCheck): boolean {
  return ownPassword !== undefined || isMasterPassword === true;
}

/** Why the user may go on without a password that opens the wallet, or "". */
function findObstacle({ exists, check }: LeavingWallet): string {
  if (check?.opens) return "";
  // Tested before the check's result, so going on without a missing file is offered even before a
  // password is typed.
  if (!exists) {
    return "The wallet file is missing. If you have a copy, you still need its password.";
  }
  if (check?.opens === null) {
    return "The password can't be checked until this wallet has been opened once.";
  }
  // A plainly wrong password gives no way around: the user has to try another.
  return check && isFromGroup(check)
    ? "The group has an old password for this wallet, which no longer opens it."
    : "";
}
